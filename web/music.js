"use strict";
// The player for music that goes on while the game is busy.

window.zgM = {
    _audio: null, _names: [], _level: 1,
    play(names, offset = 0, shuffle = false) {
        this.stop();
        this._names = [...names];
        for (let k = this._names.length - 1; shuffle && k > 0; --k) {
            const other = Math.floor(Math.random() * (k + 1));
            [this._names[k], this._names[other]] = [this._names[other], this._names[k]];
        }
        this._audio = new Audio();
        this._audio.volume = this._level;
        this._audio.addEventListener("ended", () => this._next(0));
        this._next(offset);
    },
    _next(offset) {
        const name = this._names.shift();
        if (!name) return;
        this._names.push(name);
        const audio = this._audio;
        audio.src = `music/${encodeURIComponent(name)}.ogg`;
        if (offset > 0) // a station goes on while nobody listens: what has ended meanwhile is over
            audio.addEventListener("loadedmetadata", () => {
                if (audio !== this._audio) return;
                if (offset < audio.duration) audio.currentTime = offset;
                else this._next(offset - audio.duration);
            }, { once: true });
        // Browsers let no page sound before the first key or click.
        this._audio.play().catch(() => addEventListener("pointerdown", () => this._audio && this._audio.play().catch(() => {}), { once: true }));
    },
    volume(level) {
        this._level = level;
        if (this._audio) this._audio.volume = level;
    },
    stop() {
        if (this._audio) this._audio.pause();
        this._audio = null;
        this._names = [];
    },
};
