"use strict";
// Fetches the packs that the game asks for.

// Each by a worker of its own, so that unpacking holds up neither the game nor the other packs.
function fetched(name, heard) {
    return new Promise((done, failed) => (function begin() {
        const worker = new Worker("unpack.js");
        let begun = false;
        const end = (then, what) => (worker.terminate(), then(what));
        worker.onmessage = ({ data: { bytes, error, ...news } }) => {
            begun = true;
            if (bytes) return end(done, bytes);
            if (error) return end(failed, new Error(error));
            tell_line(news);
            if (news.unpacked) heard(news.unpacked);
        };
        worker.onerror = () => {
            if (begun) return end(failed, new Error(`${name} could not be unpacked`));
            tell_line({ name, broken: true });           // not even the worker itself has come
            setTimeout(begin, SOON);
        };
        worker.postMessage(name);
    })());
}

{
    const arrived = new Map();
    const sizes = {};                            // bytes of each so far

    window.zgList = ["city.pack", "people.pack", "vehicles.pack", "sounds.pack"];
    window.zgBytes = 0;
    window.zgErr = "";
    window.zgFetch = (names) => {
        for (const name of names) {
            const heard = (size) => {
                sizes[name] = size;
                window.zgBytes = Object.values(sizes).reduce((sum, one) => sum + one, 0);
            };
            fetched(name, heard).then((bytes) => arrived.set(name, bytes), (error) => window.zgErr = error.message);
        }
    };
    window.zgChunks = (name) => arrived.has(name);
    window.zgTake = (name) => {
        const bytes = arrived.get(name);
        arrived.delete(name);
        return bytes;
    };

    // One pack more for players who want finer models.
    window.zgHd = "hd.pack";
    window.zgHdState = "";
    window.zgHdGot = window.zgHdTotal = 0;
    window.zgHdStart = async () => {
        try {
            const about = await fetch("hd.size");
            window.zgHdTotal = about.ok ? Number(await about.text()) : 0;
            arrived.set(window.zgHd, await fetched(window.zgHd, (size) => window.zgHdGot = size));
            window.zgHdState = "done";
        } catch (error) {
            window.zgHdState = "error";
        }
    };
}
