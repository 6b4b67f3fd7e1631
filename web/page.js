"use strict";
// Starts the game with what its loading screen needs. The game asks for the rest itself, see packs.js.

// ?option=--quality=1&option=--tod=22 gives the game these words of a command line.
const options = new URLSearchParams(location.search).getAll("option");

const HOME = "/home/web_user/.local/share/tolvgame";

// How far everything is; the game's own loading screen goes on from there.
window.zgLoadProgress = 0;
const OWN_SHARE = 0.1, PROGRAM = 3e6;            // of the whole wait; bytes, about

function show_progress(size) {
    window.zgLoadProgress = Math.min(size / PROGRAM, 1) * OWN_SHARE;
    const bar = document.querySelector("#wait b");
    if (bar) bar.style.width = `${window.zgLoadProgress * 320}px`;
}

function give_up(error) {
    document.querySelector("#wait span").textContent = `The game did not come: ${error.message}`;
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
        });
    });
}

var Module = {
    canvas,
    arguments: options,
    instantiateWasm: (imports, ready) => {
        patiently("game.code", show_progress).then((code) => WebAssembly.instantiate(code, imports)).then(({ instance, module }) => ready(instance, module)).catch(give_up);
        return {};
    },
    preRun: [() => {
        // The player's own files live in the browser's database.
        FS.mkdirTree(HOME);
        FS.mount(IDBFS, {}, HOME);
        addRunDependency("files");
        const stored = only_page().then(() => new Promise((done) => FS.syncfs(true, done)));
        const soon = new Promise((done) => setTimeout(done, 3000));            // a server may be slow to say who is signed in
        Promise.all([patiently("start.pack"), stored, Promise.race([window.zgSignedIn, soon])]).then(([bytes]) => {
            FS.writeFile("/game.pack", bytes, { canOwn: true });
            document.getElementById("wait").remove();
            removeRunDependency("files");
            keep_saves();
        }).catch(give_up);
    }],
};
