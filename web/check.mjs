// Opens the game's page in headless Chromium, walks with a real key, takes a picture, and compares what the page counts
// with what the desktop's game counts when it fills the city as a page does. Before that, the game meets a page that fails in every way.
//   node web/check.mjs build-web/site build/tolvgame
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

import { Browser, fail } from "./browser.mjs";
import { serve } from "./server.mjs";

const [folder, desktop] = process.argv.slice(2);
const MOST = 30e6;                             // bytes until one can play
const options = ["--film=10", "--q=0", "--tod=12", "--chance=1986", "--script=tell; wait 1; tell" + "; wait 1; tell".repeat(40)];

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

const browser = await Browser.start();
const numbers = (line) => Object.fromEntries([...line.matchAll(/(\w+)=(-?[\d.]+)/g)].map(([, name, value]) => [name, Number(value)]));
const many = (what) => browser.lines.filter((line) => line.includes(what)).length;
const place = (line) => /AT (\S+) \S+ (\S+)/.exec(line).slice(1).map(Number);

try {
    const open = (page, options) => {
        sent = 0;
        return browser.open(`http://127.0.0.1:${server.address().port}/${page}?${options.map((option) => `option=${encodeURIComponent(option)}`).join("&")}`);
    };
    await open("fake.html", ["--pagecheck"]);
    await browser.hears("PAGE done", 1);
    for (const line of HEARD) if (!browser.lines.includes(`PAGE ${line}`)) fail(`a failing page is not heard as "${line}", but:\n${browser.lines.filter((line) => line.startsWith("PAGE")).join("\n")}`);

    const sign_in = `const done = arguments[0];
        zgAuth.open().then(() => ZGWallet.cloudSave("progress", 0, false)).then(() => ZGWallet.cloudLoad()).then((text) => done([zgAuth.session.short, JSON.parse(text).data]))`;
    const [short, progress] = await browser.wait_in_page(sign_in);
    if (!/^\w{4}…\w{4}$/.test(short) || progress !== "progress") fail(`signed in as ${short}, the server kept ${progress}`);

    await browser.devtools("Performance.enable", { timeDomain: "threadTicks" });
    const began = Date.now();
    await open("index.html", options);
    await browser.hears("LOADTOTAL", 1);
    const megabytes = (sent / 1e6).toFixed(1), seconds = ((Date.now() - began) / 1000).toFixed(1);
    const work = (await browser.devtools("Performance.getMetrics", {})).metrics.find(({ name }) => name === "TaskDuration").value.toFixed(1);
    if (sent > MOST) fail(`${megabytes} MB until one can play`);

    // A thumb on the glass, then a key.
    const held = numbers(await browser.hears("COUNTS ", 1));
    const way = async (act) => {
        const from = place(await browser.hears("AT ", 1 + many("AT ")));
        await act();
        const to = place(await browser.hears("AT ", 3 + many("AT ")));
        return Math.hypot(to[0] - from[0], to[1] - from[1]);
    };
    const touch = (type, y) => browser.devtools("Input.dispatchTouchEvent", { type, touchPoints: y ? [{ x: 150, y }] : [] });
    const thumbed = await way(async () => {
        await touch("touchStart", 300);
        for (const y of [270, 230, 190]) await touch("touchMove", y);
    });
    await touch("touchEnd");
    if (thumbed < 2) fail(`a thumb moved the player by ${thumbed.toFixed(1)} m only`);
    const walked = await way(() => browser.press({ type: "keyDown", value: "w" }));
    if (walked < 2) fail(`the key W moved the player by ${walked.toFixed(1)} m only`);

    // Esc takes the mouse away, and neither it nor the next keys to come up reach the page.
    const click = [{ type: "pointerMove", x: 300, y: 200 }, { type: "pointerDown", button: 0 }, { type: "pointerUp", button: 0 }];
    for (let tries = 0; tries < 20 && !(await browser.run("return document.pointerLockElement !== null")); ++tries) {
        await browser.tell("actions", { actions: [{ type: "pointer", id: "mouse", actions: click }] });
        await sleep(500);
    }
    if (!(await browser.run(`return !dispatchEvent(new Event("beforeunload", { cancelable: true }))`))) fail("a running game can be closed without a question");
    await browser.run("document.exitPointerLock()");
    await browser.hears("AT ", many("AT ") + 1);             // what he said until now is heard only here
    const paused = many("AT ") + 2, stands = place(await browser.hears("AT ", paused)), still = place(await browser.hears("AT ", paused + 2));
    if (stands.join() !== still.join()) fail("the player runs on once the mouse is gone");
    const picture = await browser.picture();
    writeFileSync(join(folder, "check.png"), picture);

    await browser.run(`document.getElementById("canvas").getContext("webgl2").getExtension("WEBGL_lose_context").loseContext()`);
    await sleep(300);
    if (await browser.run(`return document.getElementById("lost").hidden`)) fail("nobody says that the picture is lost");

    // A visitor without any option: a name, the menu, a hero, the game.
    await open("index.html", []);
    await browser.hears("T731 menu loop", 1);
    await sleep(2000);
    writeFileSync(join(folder, "menu.png"), await browser.picture());
    for (let press = 0; press < 3; ++press) {
        await browser.press(...["keyDown", "keyUp"].map((type) => ({ type, value: "\uE007" })));
        await sleep(1500);
    }
    await browser.hears("LOADTOTAL", 1);

    const desktop_lines = execFileSync(desktop, ["--headless", "--webemu", "--size=640x480", ...options.slice(0, -1), "--script=tell"], { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] });
    const wanted = numbers(desktop_lines.split("\n").find((line) => line.startsWith("COUNTS ")));
    for (const name of ["nodes", "cars"]) {
        if (Math.abs(held[name] - wanted[name]) > 0.08 * wanted[name]) fail(`${held[name]} ${name} in the page, ${wanted[name]} on the desktop`);
    }
    console.log(`web: playable after ${seconds} s, ${work} of them work, and ${megabytes} MB; walked ${walked.toFixed(1)} m by key and ${thumbed.toFixed(1)} by thumb, ${held.nodes} nodes (desktop ${wanted.nodes}), picture ${picture.length >> 10} KB`);
} finally {
    await browser.close();
    server.close();
    for (const place of [saves, ...FAKE.map((name) => join(folder, name))]) rmSync(place, { recursive: true, force: true, });
}
