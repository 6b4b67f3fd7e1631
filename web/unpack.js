"use strict";
// Files lie compressed on the server and keep no ending that would tell so: some servers would have the browser unpack
// them before they get here. The page calls this for what it waits for; as a worker it serves packs.js.

async function unpacked(name, heard) {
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
async function patiently(name, heard = () => {}) {
    for (let tries = 1; ; ++tries) {
        try {
            return await unpacked(name, heard);
        } catch (error) {
            if (tries === 3) throw error;
            await new Promise((go_on) => setTimeout(go_on, 1000 * tries));
        }
    }
}

if (typeof document === "undefined")
    onmessage = ({ data: name }) => patiently(name, (size) => postMessage({ size }))
        .then((bytes) => postMessage({ bytes }, [bytes.buffer]), (error) => postMessage({ error: error.message }));
