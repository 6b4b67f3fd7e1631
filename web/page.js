"use strict";
// What the game finds around it: its files, and a player for the music that goes on while the game is busy.

// ?option=--quality=1&option=--tod=22 gives the game these words of a command line.
const options = new URLSearchParams(location.search).getAll("option");

async function download(name, progress) {
    const answer = await fetch(name);
    if (!answer.ok) throw new Error(`${name}: ${answer.status}`);
    const size = Number(answer.headers.get("Content-Length"));
    const bytes = new Uint8Array(size);
    let got = 0;
    for (const reader = answer.body.getReader(); ;) {
        const { done, value } = await reader.read();
        if (done) return bytes;
        bytes.set(value, got);
        got += value.length;
        progress(got / size);
    }
}

var Module = {
    canvas: document.getElementById("canvas"),
    arguments: options,
    preRun: [() => {
        const wait = document.getElementById("wait"), bar = wait.querySelector("b");
        // The player's own files live in the browser's database.
        FS.mkdirTree("/home/web_user/.local/share/tolvgame");
        FS.mount(IDBFS, {}, "/home/web_user/.local/share/tolvgame");
        addRunDependency("files");
        const stored = new Promise((done) => FS.syncfs(true, done));
        const packed = download("game.pack", (part) => bar.style.width = `${part * 320}px`);
        Promise.all([packed, stored]).then(([bytes]) => {
            FS.writeFile("/game.pack", bytes, { canOwn: true });
            wait.remove();
            removeRunDependency("files");
        }, (error) => wait.firstChild.textContent = `The game's files did not come: ${error.message}`);
        const keep = () => FS.syncfs(false, () => {});
        setInterval(keep, 10000);
        addEventListener("pagehide", keep);
    }],
};

window.zgM = {
    _audio: null, _names: [],
    play(names, offset = 0, shuffle = false) {
        this.stop();
        this._names = shuffle ? [...names].sort(() => Math.random() - 0.5) : [...names];
        this._audio = new Audio();
        this._audio.addEventListener("ended", () => this._next(0));
        this._next(offset);
    },
    _next(offset) {
        const name = this._names.shift();
        if (!name) return;
        this._names.push(name);
        this._audio.src = `music/${encodeURIComponent(name)}.ogg`;
        this._audio.currentTime = offset;
        // Browsers let no page sound before the first key or click.
        this._audio.play().catch(() => addEventListener("pointerdown", () => this._audio && this._audio.play().catch(() => {}), { once: true }));
    },
    volume(level) { if (this._audio) this._audio.volume = level; },
    stop() {
        if (this._audio) this._audio.pause();
        this._audio = null;
        this._names = [];
    },
};
