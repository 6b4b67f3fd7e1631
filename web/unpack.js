"use strict";
// Files lie compressed on the server and keep no ending that would tell so: some servers would have the browser unpack
// them before they get here. The page calls this for what it waits for; as a worker it serves packs.js.

const SOON = 500, LATER = 4000;                  // ms until a line that broke is tried again

// A file's bytes as they come. A line that breaks is waited for, and then they go on from where they stopped.
async function* pieces_of(name, heard) {
    let got = 0, mark = null;
    for (let pause = SOON; ; pause = Math.min(pause * 2, LATER)) {
        let answer = null;
        try {
            answer = await fetch(name, got ? { headers: { Range: `bytes=${got}-` } } : {});
        } catch {}                               // no line at all
        if (got && answer?.status === 416) return heard({ name, got, size: got });         // it broke after the last byte
        if (answer && !answer.ok && answer.status < 500) throw new Error(`${name}: ${answer.status}`);
        if (answer?.ok) {
            if (got && mark !== answer.headers.get("ETag")) throw new Error(`${name} has changed meanwhile`);
            mark = answer.headers.get("ETag");
            let known = answer.status === 206 ? 0 : got;             // bytes that come once more
            const size = Number(answer.headers.get("Content-Length")) + (answer.status === 206 ? got : 0);
            try {
                for (const reader = answer.body.getReader(); ;) {
                    const { done, value } = await reader.read();
                    if (done) return heard({ name, got, size: got });
                    const fresh = value.subarray(Math.min(known, value.length));
                    known -= value.length - fresh.length;
                    if (!fresh.length) continue;
                    got += fresh.length, pause = SOON;
                    heard({ name, got, size });
                    yield fresh;
                }
            } catch {}                           // it broke on the way
        }
        heard({ name, broken: true });
        await new Promise((go_on) => setTimeout(go_on, pause));
    }
}

// heard() is told of each piece, of a line that has broken, and in `unpacked` how many bytes there are by now.
async function unpacked(name, heard) {
    const pieces = pieces_of(name, heard), parts = [];
    const whole = new ReadableStream({
        async pull(into) {
            const { done, value } = await pieces.next();
            if (done) into.close();
            else into.enqueue(value);
        },
    });
    let size = 0;
    for (const reader = whole.pipeThrough(new DecompressionStream("gzip")).getReader(); ;) {
        const { done, value } = await reader.read();
        if (done) break;
        parts.push(value);
        heard({ name, unpacked: size += value.length });
    }
    const all = new Uint8Array(size);
    size = 0;
    for (const part of parts) all.set(part, size), size += part.length;
    return all;
}

if (typeof document === "undefined")
    onmessage = ({ data: name }) => unpacked(name, postMessage).then((bytes) => postMessage({ bytes }, [bytes.buffer]), (error) => postMessage({ error: error.message }));
