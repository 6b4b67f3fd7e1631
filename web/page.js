"use strict";
// Starts the game with what its loading screen needs. The game asks for the rest itself, see packs.js.

// ?option=--quality=1&option=--tod=22 gives the game these words of a command line.
const options = new URLSearchParams(location.search).getAll("option");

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

// A browser may take the graphics card away. What the game held there is gone, so it pauses and asks for a fresh start.
document.getElementById("canvas").addEventListener("webglcontextlost", () => {
    document.exitPointerLock();
    document.getElementById("lost").hidden = false;
});

var Module = {
    canvas: document.getElementById("canvas"),
    arguments: options,
    instantiateWasm: (imports, ready) => {
        patiently("game.code", show_progress).then((code) => WebAssembly.instantiate(code, imports)).then(({ instance, module }) => ready(instance, module)).catch(give_up);
        return {};
    },
    preRun: [() => {
        // The player's own files live in the browser's database.
        FS.mkdirTree("/home/web_user/.local/share/tolvgame");
        FS.mount(IDBFS, {}, "/home/web_user/.local/share/tolvgame");
        addRunDependency("files");
        const stored = new Promise((done) => FS.syncfs(true, done));
        Promise.all([patiently("start.pack"), stored]).then(([bytes]) => {
            FS.writeFile("/game.pack", bytes, { canOwn: true });
            document.getElementById("wait").remove();
            removeRunDependency("files");
        }).catch(give_up);
        let keeping = false;
        const keep = () => {
            if (!keeping) keeping = true, FS.syncfs(false, () => keeping = false);
        };
        setInterval(keep, 10000);
        addEventListener("pagehide", keep);
    }],
};
