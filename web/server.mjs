// Gives out the page and keeps the progress of players who signed in with a wallet:
//   node web/server.mjs [FOLDER SAVES PORT SITE]
// It listens to this machine alone. A public server passes visitors on to it; SITE is then the name that they see.
import { copyFileSync, createReadStream, existsSync, readFileSync, renameSync, statSync, statfsSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { extname, join, normalize } from "node:path";
import { pipeline } from "node:stream";
import { pathToFileURL } from "node:url";

import { Doorkeeper } from "./doorkeeper.mjs";

const MIME = { ".html": "text/html", ".js": "text/javascript", ".ogg": "audio/ogg" };
const LARGEST = 1 << 20;                         // bytes of a saved game
const PATIENCE = 20_000;                         // ms for a whole request
const MOST_SILENT = 200;                         // connections
const KEPT = 5;                                  // older copies of each player's progress
const RESERVED = 500e6;                          // bytes of the disk that are left to players who have a save already

async function body_of(request) {
    const parts = [];
    let size = 0;
    for await (const part of request) {
        if ((size += part.length) > LARGEST) return null;
        parts.push(part);
    }
    return parsed(Buffer.concat(parts));
}

function parsed(text) {
    try {
        return JSON.parse(text);
    } catch {
        return null;
    }
}

// The part of a file that was asked for, as [first, last] byte; null: all of it, or a wish that makes no sense.
function part_of(size, range) {
    const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? "") ?? [];
    if (!from && !to) return null;
    const first = from ? Number(from) : Math.max(size - Number(to), 0), last = from && to ? Math.min(Number(to), size - 1) : size - 1;
    return first <= last ? [first, last] : null;
}

export function serve(folder, saves, { site = "localhost", on_sent = () => {}, room = () => { const { bavail, bsize } = statfsSync(saves); return bavail * bsize; } } = {}) {
    const door = new Doorkeeper(saves, site);

    // What is damaged counts as nothing, and stays beside the next save for whoever wants to mend it.
    function kept(address) {
        const file = join(saves, `${address}.json`), stored = existsSync(file) ? parsed(readFileSync(file)) : null;
        if (typeof stored?.data === "string" && Number.isInteger(stored.revision)) return stored;
        if (existsSync(file)) renameSync(file, `${file}.damaged`);
        return null;
    }

    function keep(address, { data, revision, force }) {
        const stored = kept(address);
        if (typeof data !== "string" || (!stored && room() < RESERVED)) return { ok: false };
        const file = join(saves, `${address}.json`);
        if (stored && stored.revision !== revision && !force) return { ok: false, conflict: true, revision: stored.revision };
        const next = Math.max(stored?.revision ?? 0, Number.isInteger(revision) ? revision : 0) + 1;
        writeFileSync(`${file}.part`, JSON.stringify({ data, revision: next, updated_at: Date.now() / 1000 }));
        // What it takes the place of may be another story: the last ones stay beside it, the newest as number 1.
        const older = (number) => join(saves, `${address}.${number}.json`);
        for (let number = KEPT; stored && number > 1; --number) if (existsSync(older(number - 1))) renameSync(older(number - 1), older(number));
        if (stored) copyFileSync(file, older(1));
        renameSync(`${file}.part`, file);
        return { ok: true, revision: next };
    }

    // Our own page's address; some servers in front of this one don't pass on what the visitor called it.
    const ours = (origin, host) => !origin || (URL.canParse(origin) && [host, site].includes(new URL(origin).host));

    async function cloud(what, request, answer) {
        const player = door.who(request), tell = (value) => answer.setHeader("Content-Type", "application/json").end(JSON.stringify(value));
        if (what === "session") return tell({ address: player ?? "" });
        if (what === "word") return tell({ word: door.word(), site });
        if (what === "load") {
            if (!player) return tell({ ok: false, guest: true });
            const stored = kept(player);
            return tell(stored ? { ok: true, exists: true, ...stored, now: Date.now() / 1000 } : { ok: true, exists: false, revision: 0 });
        }
        // What changes something comes from our own page alone.
        const given = request.method === "POST" && ours(request.headers.origin, request.headers.host) ? await body_of(request) : null;
        if (!given) return answer.writeHead(400).end();
        if (what === "save") return tell(player ? keep(player, given) : { ok: false, guest: true });
        if (what === "out") return door.let_out(request), tell({ ok: true });
        const cookie = what === "in" && door.let_in(given);
        if (!cookie) return answer.writeHead(403).end();
        answer.setHeader("Set-Cookie", cookie);
        return tell({ ok: true });
    }

    // A visitor who comes again has most of it still; music may be asked for in parts.
    function give(path, request, answer) {
        const { size, mtimeMs } = statSync(path), mark = `"${size}-${Math.floor(mtimeMs)}"`;
        const part = part_of(size, request.headers.range), [first, last] = part ?? [0, size - 1];
        const about = { "Content-Type": MIME[extname(path)] ?? "application/octet-stream", "Cache-Control": "no-cache", ETag: mark, "Accept-Ranges": "bytes" };
        if (request.headers["if-none-match"] === mark) return answer.writeHead(304, about).end();
        if (part) about["Content-Range"] = `bytes ${first}-${last}/${size}`;
        answer.writeHead(part ? 206 : 200, { ...about, "Content-Length": last - first + 1 });
        on_sent(last - first + 1);
        if (size === 0 || request.method === "HEAD") return answer.end();
        // However it ends, the file is closed: with its connection, too, which may have asked for hundreds and heard of none.
        const open = files.get(request.socket);
        if (!open) return answer.destroy();
        const file = createReadStream(path, { start: first, end: last });
        open.add(file);
        pipeline(file, answer, () => open.delete(file));
    }

    const files = new Map();                     // that are being sent, by connection
    const silent = new Set();                    // connections that have asked for nothing yet, the oldest first
    const server = createServer({ headersTimeout: PATIENCE, requestTimeout: PATIENCE, connectionsCheckingInterval: PATIENCE / 4 }, (request, answer) => {
        silent.delete(request.socket);
        let name = "/";
        try {
            name = normalize(decodeURIComponent(new URL(request.url, "http://page").pathname));
        } catch {}
        if (name.startsWith("/cloud/")) return void cloud(name.slice(7), request, answer).catch(() => answer.headersSent ? answer.destroy() : answer.writeHead(500).end());
        const path = join(folder, name.endsWith("/") ? `${name}index.html` : name);
        try {
            if (name.includes("\0") || !existsSync(path) || !statSync(path).isFile()) return answer.writeHead(404).end();
            give(path, request, answer);
        } catch {                                // too many files are open: try again
            answer.headersSent ? answer.destroy() : answer.writeHead(503).end();
        }
    });
    return server.on("connection", (socket) => {
        silent.add(socket);
        files.set(socket, new Set());
        socket.on("close", () => {
            for (const file of files.get(socket)) file.destroy();
            files.delete(socket), silent.delete(socket);
        });
        if (silent.size > MOST_SILENT) [...silent][0].destroy();      // whoever says nothing makes room for others
    });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
    const [folder = "build-web/site", saves = "build-web/saves", port = "8000", site = `localhost:${port}`] = process.argv.slice(2);
    serve(folder, saves, { site }).listen(Number(port), "localhost", () => console.log(`The game is at http://localhost:${port}/`));
}
