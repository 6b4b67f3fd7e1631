// Opens the game's page in headless Chromium, walks with a real key, takes a picture, and compares what the page counts
// with what the desktop's game counts. Before that, the game meets a page that fails in every way.
//   node web/check.mjs build-web/site build/tolvgame
import { execFileSync, spawn } from "node:child_process";
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

import { serve } from "./server.mjs";

const [folder, desktop] = process.argv.slice(2);
const TIME = 150;                              // s for the whole check, on a machine that draws without a card
const MOST = 30e6;                             // bytes until one can play
const options = ["--film=10", "--q=0", "--tod=12", "--chance=1986", "--script=tell; wait 4; tell" + "; wait 1; tell".repeat(40)];

function fail(why) {
    console.error(`web: ${why}`);
    process.exitCode = 1;
    throw new Error(why);
}

// What the game hears of the members of fake.js.
const HEARD = [
    "absent there=0 read=null called=null", "absent.below there=0 read=null called=null", "number there=1 read=4.5 called=null",
    `echo there=1 read=null called=[1,"two'\\"\\\\"]`, "fails there=1 read=null called=null", "circle there=1 read=null called=null",
    "take bytes 3", "take none 0", "take text 0", "take absent 0",
    `promise soon {"number":7,"ok":true}`, "promise refuses null", "promise never null", "promise fails null", "promise absent null"];

// The page, and the one that fails.
let sent = 0;
const FAKE = ["fake.html", "fake.js"];
for (const name of FAKE) copyFileSync(`web/${name}`, join(folder, name));
const saves = mkdtempSync(join(tmpdir(), "tolvgame-saves-"));
const server = serve(folder, saves, { on_sent: (size) => sent += size });
await new Promise((ready) => server.listen(0, "127.0.0.1", ready));

const profile = mkdtempSync(join(tmpdir(), "tolvgame-web-"));
const driver = spawn("chromedriver", ["--port=0"], { stdio: ["ignore", "pipe", "inherit"] });
let driver_port = 0;
driver.stdout.on("data", (text) => driver_port ||= Number(/on port (\d+)/.exec(text)?.[1] ?? 0));
for (let i = 0; i < 100 && !driver_port; ++i) await sleep(100);

async function ask(method, path, body) {
    const answer = await fetch(`http://127.0.0.1:${driver_port}${path}`, { method, body: body && JSON.stringify(body) });
    const { value } = await answer.json();
    if (value?.error) fail(`${value.error}: ${value.message.split("\n")[0]}`);
    return value;
}

let lines = [], session = "";
async function wait_for(what, count) {
    for (const until = Date.now() + TIME * 1000; Date.now() < until; await sleep(250)) {
        for (const { level, message } of await ask("POST", `${session}/se/log`, { type: "browser" })) {
            const quoted = message.replace(/^\S+ \S+ /, ""), text = quoted.startsWith('"') ? JSON.parse(quoted) : quoted;
            lines.push(text);
            if (level === "SEVERE" && /Uncaught|abort/i.test(text)) fail(text);
        }
        const found = lines.filter((line) => line.includes(what));
        if (found.length >= count) return found[count - 1];
    }
    fail(`no "${what}" within ${TIME} s. The page's last lines:\n${lines.slice(-15).join("\n")}`);
}
const numbers = (line) => Object.fromEntries([...line.matchAll(/(\w+)=(-?[\d.]+)/g)].map(([, name, value]) => [name, Number(value)]));
const many = (what) => lines.filter((line) => line.includes(what)).length;
const place = (line) => /AT (\S+) \S+ (\S+)/.exec(line).slice(1).map(Number);

try {
    const flags = ["--headless=new", "--use-gl=angle", "--use-angle=gl-egl", "--ignore-gpu-blocklist", "--disable-quic", "--no-first-run", "--disable-background-networking",
        "--disable-component-update", "--disable-sync", "--window-size=640,480", `--user-data-dir=${profile}`];
    if (process.getuid() === 0) flags.push("--no-sandbox");          // as root it starts in no other way
    const capabilities = { alwaysMatch: { browserName: "chrome", "goog:chromeOptions": { args: flags }, "goog:loggingPrefs": { browser: "ALL" } } };
    session = `/session/${(await ask("POST", "/session", { capabilities })).sessionId}`;
    const open = async (page, options) => {
        lines = [], sent = 0;
        const query = options.map((option) => `option=${encodeURIComponent(option)}`).join("&");
        await ask("POST", `${session}/url`, { url: `http://127.0.0.1:${server.address().port}/${page}?${query}` });
    };
    await open("fake.html", ["--pagecheck"]);
    await wait_for("PAGE done", 1);
    for (const line of HEARD) if (!lines.includes(`PAGE ${line}`)) fail(`a failing page is not heard as "${line}", but:\n${lines.filter((line) => line.startsWith("PAGE")).join("\n")}`);

    const sign_in = `const done = arguments[0];
        zgAuth.open().then(() => ZGWallet.cloudSave("progress", 0, false)).then(() => ZGWallet.cloudLoad()).then((text) => done([zgAuth.session.short, JSON.parse(text).data]))`;
    const [short, progress] = await ask("POST", `${session}/execute/async`, { script: sign_in, args: [] });
    if (!/^\w{4}…\w{4}$/.test(short) || progress !== "progress") fail(`signed in as ${short}, the server kept ${progress}`);

    const devtools = (cmd, params) => ask("POST", `${session}/goog/cdp/execute`, { cmd, params });
    await devtools("Performance.enable", { timeDomain: "threadTicks" });
    const began = Date.now();
    await open("index.html", options);
    await wait_for("LOADTOTAL", 1);
    const megabytes = (sent / 1e6).toFixed(1), seconds = ((Date.now() - began) / 1000).toFixed(1);
    const work = (await devtools("Performance.getMetrics", {})).metrics.find(({ name }) => name === "TaskDuration").value.toFixed(1);
    if (sent > MOST) fail(`${megabytes} MB until one can play`);

    const from = place(await wait_for("AT ", 1)), held = numbers(await wait_for("COUNTS ", 1));
    await ask("POST", `${session}/actions`, { actions: [{ type: "key", id: "keys", actions: [{ type: "keyDown", value: "w" }] }] });
    const to = place(await wait_for("AT ", 2));
    const walked = Math.hypot(to[0] - from[0], to[1] - from[1]);
    if (walked < 2) fail(`the key W moved the player by ${walked.toFixed(1)} m only`);

    // Esc takes the mouse away, and neither it nor the next keys to come up reach the page.
    const run = (script) => ask("POST", `${session}/execute/sync`, { script, args: [] });
    const click = [{ type: "pointerMove", x: 300, y: 200 }, { type: "pointerDown", button: 0 }, { type: "pointerUp", button: 0 }];
    for (let tries = 0; tries < 20 && !(await run("return document.pointerLockElement !== null")); ++tries) {
        await ask("POST", `${session}/actions`, { actions: [{ type: "pointer", id: "mouse", actions: click }] });
        await sleep(500);
    }
    if (!(await run(`return !dispatchEvent(new Event("beforeunload", { cancelable: true }))`))) fail("a running game can be closed without a question");
    await run("document.exitPointerLock()");
    const paused = many("AT ") + 2, stands = place(await wait_for("AT ", paused)), still = place(await wait_for("AT ", paused + 2));
    if (stands.join() !== still.join()) fail("the player runs on once the mouse is gone");
    const picture = Buffer.from(await ask("GET", `${session}/screenshot`), "base64");
    writeFileSync(join(folder, "check.png"), picture);

    await run(`document.getElementById("canvas").getContext("webgl2").getExtension("WEBGL_lose_context").loseContext()`);
    await sleep(300);
    if (await run(`return document.getElementById("lost").hidden`)) fail("nobody says that the picture is lost");

    // A visitor without any option: a name, the menu, a hero, the game.
    await open("index.html", []);
    await wait_for("T731 menu loop", 1);
    await sleep(2000);
    writeFileSync(join(folder, "menu.png"), Buffer.from(await ask("GET", `${session}/screenshot`), "base64"));
    for (let press = 0; press < 3; ++press) {
        const enter = ["keyDown", "keyUp"].map((type) => ({ type, value: "\uE007" }));
        await ask("POST", `${session}/actions`, { actions: [{ type: "key", id: "keys", actions: enter }] });
        await sleep(1500);
    }
    await wait_for("LOADTOTAL", 1);

    const desktop_lines = execFileSync(desktop, ["--headless", "--size=640x480", ...options.slice(0, -1), "--script=tell"], { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] });
    const wanted = numbers(desktop_lines.split("\n").find((line) => line.startsWith("COUNTS ")));
    for (const name of ["nodes", "cars"]) {
        if (Math.abs(held[name] - wanted[name]) > 0.08 * wanted[name]) fail(`${held[name]} ${name} in the page, ${wanted[name]} on the desktop`);
    }
    console.log(`web: playable after ${seconds} s, ${work} of them work, and ${megabytes} MB; walked ${walked.toFixed(1)} m, ${held.nodes} nodes (desktop ${wanted.nodes}), picture ${picture.length >> 10} KB`);
} finally {
    if (session) await ask("DELETE", session).catch(() => {});
    driver.kill();
    server.close();
    for (const place of [profile, saves, ...FAKE.map((name) => join(folder, name))]) rmSync(place, { recursive: true, force: true, maxRetries: 5 });
}
