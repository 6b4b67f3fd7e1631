// Does a player keep his story? Over a reload, beside a second tab, and in another browser where he signs in as the same.
//   node web/saves_check.mjs build-web/site
import { generateKeyPairSync } from "node:crypto";
import { copyFileSync, mkdtempSync, readFileSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

import { Browser, fail } from "./browser.mjs";
import { serve } from "./server.mjs";

const folder = process.argv[2];
const FAKE = ["fake.html", "fake.js"];         // a page whose wallet says yes
for (const name of FAKE) copyFileSync(`web/${name}`, join(folder, name));
const saves = mkdtempSync(join(tmpdir(), "tolvgame-saves-"));
const server = serve(folder, saves);
await new Promise((ready) => server.listen(0, "127.0.0.1", ready));

const key = encodeURIComponent(JSON.stringify(generateKeyPairSync("ed25519").privateKey.export({ format: "jwk" })));
const page = (visit) => `http://127.0.0.1:${server.address().port}/fake.html?visit=${visit}&option=--nomenuloop&option=--nopreload&option=--nomusic#${key}`;
let visits = 0;
async function visit(browser) {
    await browser.open(page(++visits));
    await browser.hears("ContentPack: all");
}
const save = (browser, story) => browser.run(`Module.FS.writeFile(HOME + "/new.part", arguments[0]); Module.FS.rename(HOME + "/new.part", HOME + "/progress.cfg")`, story);
const saved = (browser) => browser.run(`try { return Module.FS.readFile(HOME + "/progress.cfg", { encoding: "utf8" }) } catch { return "none" }`);
const story = (mission) => `[story]\ndone=${mission}\n`;
async function until(browser, wanted, why) {
    for (let tries = 0; tries < 80; ++tries, await sleep(250)) if (await saved(browser) === wanted) return;
    fail(`${why}: ${JSON.stringify(await saved(browser))}`);
}

const home = await Browser.start(), friend = await Browser.start();
try {
    await visit(home);
    for (let mission = 1; mission <= 5; ++mission) {
        await save(home, story(mission));
        await sleep(300);
        await visit(home);
        if (await saved(home) !== story(mission)) fail(`what was saved 0.3 s before a reload is lost: ${await saved(home)}`);
    }

    await home.tell("window/new", { type: "tab" }).then(({ handle }) => home.tell("window", { handle }));
    await home.open(page(++visits));
    for (let tries = 0; tries < 40 && !(await home.run(`return document.getElementById("wait")?.textContent.includes("another tab")`)); ++tries) await sleep(250);
    if (!(await home.run(`return document.getElementById("wait")?.textContent.includes("another tab")`))) fail("a second tab plays too");
    await home.close_tab();
    await home.run("return zgAuth.open()");

    await visit(friend);
    await friend.run("return zgAuth.open()");
    await until(friend, story(5), "the story didn't come to the second browser");
    await save(friend, story(6));
    for (let tries = 0; tries < 80 && !readdirSync(saves).some((file) => readFileSync(join(saves, file), "utf8").includes("done=6")); ++tries) await sleep(250);
    await visit(home);
    await until(home, story(6), "the story didn't come back");
    console.log(`web: a story outlives ${visits} visits, a second tab and a second browser`);
} finally {
    await home.close(), await friend.close();
    server.close();
    for (const place of [saves, ...FAKE.map((name) => join(folder, name))]) rmSync(place, { recursive: true, force: true });
}
