// A headless Chromium with a profile of its own, for the checks: it opens pages, presses keys and hears what the game says.
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

const TIME = 150;                              // s for whatever one waits for, on a machine that draws without a card
const FLAGS = ["--headless=new", "--use-gl=angle", "--use-angle=gl-egl", "--ignore-gpu-blocklist", "--disable-quic", "--no-first-run", "--disable-background-networking",
    "--disable-component-update", "--disable-sync", "--window-size=640,480"];

export function fail(why) {
    console.error(`web: ${why}`);
    process.exitCode = 1;
    throw new Error(why);
}

export class Browser {
    lines = [];                                // what the page has said since it was opened
    #profile = mkdtempSync(join(tmpdir(), "tolvgame-web-"));
    #driver = spawn("chromedriver", ["--port=0"], { stdio: ["ignore", "pipe", "inherit"] });
    #port = 0;
    #session = "";

    static async start() {
        const browser = new Browser();
        let said = "";                         // first the port that it was asked for, 0, then its own
        browser.#driver.stdout.on("data", (text) => browser.#port ||= Number(/on port ([1-9]\d*)\D/.exec(said += text)?.[1] ?? 0));
        for (let i = 0; i < 600 && !browser.#port; ++i) await sleep(100);
        const args = [...FLAGS, `--user-data-dir=${browser.#profile}`, ...(process.getuid() === 0 ? ["--no-sandbox"] : [])];       // as root it starts in no other way
        const capabilities = { alwaysMatch: { browserName: "chrome", "goog:chromeOptions": { args }, "goog:loggingPrefs": { browser: "ALL" } } };
        browser.#session = `/session/${(await browser.#ask("POST", "/session", { capabilities })).sessionId}`;
        return browser;
    }

    async close() {
        if (this.#session) await this.#ask("DELETE", this.#session).catch(() => {});
        this.#driver.kill();
        rmSync(this.#profile, { recursive: true, force: true, maxRetries: 5 });
    }

    async #ask(method, path, body) {
        const answer = await fetch(`http://127.0.0.1:${this.#port}${path}`, { method, body: body && JSON.stringify(body) });
        const { value } = await answer.json();
        if (value?.error) fail(`${value.error}: ${value.message.split("\n")[0]}`);
        return value;
    }
    get = (what) => this.#ask("GET", `${this.#session}/${what}`);
    tell = (what, body) => this.#ask("POST", `${this.#session}/${what}`, body);

    run = (script, ...args) => this.tell("execute/sync", { script, args });
    wait_in_page = (script) => this.tell("execute/async", { script, args: [] });                // it calls arguments[0]
    devtools = (cmd, params) => this.tell("goog/cdp/execute", { cmd, params });
    press = (...actions) => this.tell("actions", { actions: [{ type: "key", id: "keys", actions }] });
    picture = async () => Buffer.from(await this.get("screenshot"), "base64");

    async close_tab() {                        // and goes back to the first one
        const [handle] = await this.#ask("DELETE", `${this.#session}/window`);
        await this.tell("window", { handle });
    }

    async open(address) {
        this.lines = [];
        await this.tell("url", { url: address });
    }

    // The line with which it is said for the so manieth time
    async hears(what, count = 1) {
        for (const until = Date.now() + TIME * 1000; Date.now() < until; await sleep(250)) {
            for (const { level, message } of await this.tell("se/log", { type: "browser" })) {
                const quoted = message.replace(/^\S+ \S+ /, ""), text = quoted.startsWith('"') ? JSON.parse(quoted) : quoted;
                this.lines.push(text);
                if ((level === "SEVERE" && /Uncaught|abort/i.test(text)) || text.startsWith("WebGL: INVALID")) fail(text);
            }
            const found = this.lines.filter((line) => line.includes(what));
            if (found.length >= count) return found[count - 1];
        }
        fail(`no "${what}" within ${TIME} s. The page's last lines:\n${this.lines.slice(-15).join("\n")}`);
    }
}
