"use strict";
// Starts the game with what its loading screen needs. The game asks for the rest itself, see packs.js.

// ?option=--quality=1&option=--tod=22 gives the game these words of a command line.
const options = new URLSearchParams(location.search).getAll("option");

const HOME = "/home/web_user/.local/share/tolvgame";

const say = (text) => document.querySelector("#wait span").textContent = text;

// Without one of these the game can't run at all. Everything else is made do without.
const missing = [["WebGL 2", () => document.createElement("canvas").getContext("webgl2")], ["WebAssembly", () => window.WebAssembly],
    ["a way to unpack files", () => window.DecompressionStream]].find(([, there]) => !there())?.[0];
if (missing) say(`Calvessa needs ${missing}, and this browser has none. A newer one will do, or one that may use the graphics card.`);

// How far everything is; the game's own loading screen goes on from there.
window.zgLoadProgress = 0;
const OWN_SHARE = 0.1;                           // of the whole wait
const coming = {};                               // bytes, by file

function show_progress(news) {
    tell_line(news);
    if (!news.got) return;
    coming[news.name] = news;
    const all = Object.values(coming), sum = (what) => all.reduce((sum, one) => sum + one[what], 0);
    if (all.length === 2) window.zgLoadProgress = Math.max(window.zgLoadProgress, Math.min(sum("got") / sum("size"), 1) * OWN_SHARE);
    const bar = document.querySelector("#wait b");
    if (bar) bar.style.width = `${window.zgLoadProgress * 320}px`;
}

// A line that breaks is waited for, and the visitor reads so.
const broken = new Set();
function tell_line({ name, broken: breaks, got }) {
    if (breaks) broken.add(name);
    else if (got) broken.delete(name);
    document.getElementById("line").hidden = broken.size === 0;
}

const give_up = (error) => say(`The game did not come: ${error.message}`);

// A browser that keeps nothing for the page lets him play all the same, but he should know.
function nothing_is_kept() {
    const note = document.getElementById("unsaved");
    note.hidden = false;
    note.onclick = () => note.hidden = true;
    setTimeout(note.onclick, 15_000);
}

// Browsers refuse the mouse to a finger, and for a second after Esc. The next click asks again.
const canvas = document.getElementById("canvas"), lend_mouse = canvas.requestPointerLock;
if (lend_mouse) canvas.requestPointerLock = () => void lend_mouse.call(canvas)?.catch(() => {});

// A browser may take the graphics card away. What the game held there is gone, so it pauses and asks for a fresh start.
canvas.addEventListener("webglcontextlost", () => {
    document.exitPointerLock();
    document.getElementById("lost").hidden = false;
});

// A page that closes gets no time to save, so each file goes into the database at once. All of them are written aside, and
// then get their names: that is when there is something new.
function keep_saves() {
    let keeping = false, newer = false;
    const keep = () => {
        if (keeping) return void (newer = true);
        keeping = true, newer = false;
        FS.syncfs(false, (error) => {
            keeping = false;
            if (newer) keep();
            else if (error) setTimeout(keep, 1000);
        });
    };
    for (const change of ["rename", "unlink"]) {
        const plain = FS[change];
        FS[change] = (path, ...more) => {
            plain(path, ...more);
            if (path.startsWith(HOME)) setTimeout(keep);
        };
    }
}

// Two pages would overwrite each other's files, so one plays. Another one says so, and goes on once the first is closed.
function only_page() {
    if (!navigator.locks) return Promise.resolve();
    const held = new Promise(() => {});
    return new Promise((ours) => {
        const take = () => (ours(), held);
        navigator.locks.request("tolvgame", { ifAvailable: true }, (free) => {
            if (free) return take();
            document.querySelector("#wait span").textContent = "Calvessa is open in another tab. Close it there, and it goes on here.";
            navigator.locks.request("tolvgame", take);
        }).catch(ours);                          // refused, as all that is kept
    });
}

var Module = {
    canvas,
    arguments: options,
    instantiateWasm: (imports, ready) => {
        !missing && unpacked("game.code", show_progress).then((code) => WebAssembly.instantiate(code, imports)).then(({ instance, module }) => ready(instance, module)).catch(give_up);
        return {};
    },
    preRun: [() => {
        // The player's own files live in the browser's database.
        FS.mkdirTree(HOME);
        FS.mount(IDBFS, {}, HOME);
        addRunDependency("files");
        const stored = only_page().then(() => new Promise((done) => FS.syncfs(true, done))).then((error) => error && nothing_is_kept());
        const soon = new Promise((done) => setTimeout(done, 3000));            // a server may be slow to say who is signed in
        if (missing) return;
        Promise.all([unpacked("start.pack", show_progress), stored, Promise.race([window.zgSignedIn, soon])]).then(([bytes]) => {
            FS.writeFile("/game.pack", bytes, { canOwn: true });
            document.getElementById("wait").remove();
            removeRunDependency("files");
            keep_saves();
        }).catch(give_up);
    }],
};
