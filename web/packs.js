"use strict";
// Fetches the packs that the game asks for. They lie compressed on the server and keep no ending that would tell so:
// some servers would have the browser unpack them before they get here.

async function unpacked(name, heard = () => {}) {
    const answer = await fetch(name);
    if (!answer.ok) throw new Error(`${name}: ${answer.status}`);
    const parts = [];
    let size = 0;
    for (const reader = answer.body.pipeThrough(new DecompressionStream("gzip")).getReader(); ;) {
        const { done, value } = await reader.read();
        if (done) break;
        parts.push(value);
        heard(size += value.length);
    }
    const all = new Uint8Array(size);
    size = 0;
    for (const part of parts) all.set(part, size), size += part.length;
    return all;
}

// A connection may break off for a moment.
async function patiently(name, heard) {
    for (let tries = 1; ; ++tries) {
        try {
            return await unpacked(name, heard);
        } catch (error) {
            if (tries === 3) throw error;
            await new Promise((go_on) => setTimeout(go_on, 1000 * tries));
        }
    }
}

{
    const arrived = new Map();
    let before = 0;                              // bytes of all packs that are through

    window.zgList = ["city.pack", "people.pack", "vehicles.pack", "sounds.pack"];
    window.zgBytes = 0;
    window.zgErr = "";
    window.zgFetch = async (names) => {
        for (const name of JSON.parse(JSON.stringify(names))) {
            try {
                const bytes = await patiently(name, (size) => window.zgBytes = before + size);
                before += bytes.length;
                arrived.set(name, bytes);
            } catch (error) {
                window.zgErr = String(error.message);
                return;
            }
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
            arrived.set(window.zgHd, await patiently(window.zgHd, (size) => window.zgHdGot = size));
            window.zgHdState = "done";
        } catch (error) {
            window.zgHdState = "error";
        }
    };
}
