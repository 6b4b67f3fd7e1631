// Gives out the page and keeps the progress of players who signed in with a wallet:
//   node web/server.mjs [FOLDER SAVES PORT]
import { createPublicKey, randomBytes, verify } from "node:crypto";
import { createReadStream, existsSync, mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { extname, join, normalize } from "node:path";
import { pathToFileURL } from "node:url";

const MIME = { ".html": "text/html", ".js": "text/javascript", ".ogg": "audio/ogg" };
const LARGEST = 1 << 20;                         // bytes of a saved game
const LOGIN_TIME = 300_000, SIGNED_IN = 30 * 86_400_000;    // ms
const LETTERS = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";

// A wallet's address is its public key in base 58.
function key_of(address) {
    let number = 0n;
    for (const letter of address) number = number * 58n + BigInt(LETTERS.indexOf(letter));
    return createPublicKey({ format: "jwk", key: { kty: "OKP", crv: "Ed25519", x: Buffer.from(number.toString(16).padStart(64, "0"), "hex").toString("base64url") } });
}

export const sentence = (address, word) => `Sign in to Calvessa with ${address}. This costs nothing. ${word}`;

function signed(address, word, signature) {
    try {
        return /^[1-9A-HJ-NP-Za-km-z]{32,44}$/.test(address) && verify(null, Buffer.from(sentence(address, word)), key_of(address), Buffer.from(signature, "base64"));
    } catch {
        return false;                            // no key, or no signature
    }
}

async function body_of(request) {
    let text = "";
    for await (const part of request) if ((text += part).length > LARGEST) return null;
    try {
        return JSON.parse(text);
    } catch {
        return null;
    }
}

export function serve(folder, saves, on_sent = () => {}) {
    const words = new Map(), players = new Map();            // given to sign, by when; by cookie: address and until when
    const still = (entry) => entry && entry.until > Date.now();
    const cookie_of = (request) => /(?:^|; )player=(\w+)/.exec(request.headers.cookie ?? "")?.[1];

    function keep(address, { data, revision, force }) {
        const file = join(saves, `${address}.json`);
        const stored = existsSync(file) ? JSON.parse(readFileSync(file)) : { revision: 0 };
        if (typeof data !== "string") return { ok: false };
        if (stored.revision !== revision && !force) return { ok: false, conflict: true, revision: stored.revision };
        mkdirSync(saves, { recursive: true });
        writeFileSync(`${file}.part`, JSON.stringify({ data, revision: stored.revision + 1, updated_at: Date.now() / 1000 }));
        renameSync(`${file}.part`, file);
        return { ok: true, revision: stored.revision + 1 };
    }

    async function cloud(what, request, answer) {
        const cookie = cookie_of(request), player = still(players.get(cookie)) ? players.get(cookie) : null;
        const tell = (value) => answer.setHeader("Content-Type", "application/json").end(JSON.stringify(value));
        if (what === "session") return tell({ address: player?.address ?? "" });
        if (what === "word") {
            for (const [word, entry] of words) if (!still(entry)) words.delete(word);
            const word = randomBytes(16).toString("hex");
            words.set(word, { until: Date.now() + LOGIN_TIME });
            return tell({ word });
        }
        if (what === "load") {
            if (!player) return tell({ ok: false, guest: true });
            const file = join(saves, `${player.address}.json`);
            return tell(existsSync(file) ? { ok: true, exists: true, ...JSON.parse(readFileSync(file)) } : { ok: true, exists: false, revision: 0 });
        }
        // What changes something comes from our own page alone.
        const origin = request.headers.origin, given = request.method === "POST" && (!origin || new URL(origin).host === request.headers.host) ? await body_of(request) : null;
        if (!given) return answer.writeHead(400).end();
        if (what === "save") return tell(player ? keep(player.address, given) : { ok: false, guest: true });
        if (what === "out") return players.delete(cookie), tell({ ok: true });
        const { address, word, signature } = given, asked = words.get(word);
        words.delete(word);                      // good for one try
        if (what !== "in" || !still(asked) || !signed(String(address), word, String(signature))) return answer.writeHead(403).end();
        const fresh = randomBytes(32).toString("hex");
        players.set(fresh, { address, until: Date.now() + SIGNED_IN });
        answer.setHeader("Set-Cookie", `player=${fresh}; Path=/; Max-Age=${SIGNED_IN / 1000}; HttpOnly; SameSite=Strict`);
        return tell({ ok: true });
    }

    return createServer((request, answer) => {
        let name = "/";
        try {
            name = normalize(decodeURIComponent(new URL(request.url, "http://page").pathname));
        } catch {}
        if (name.startsWith("/cloud/")) return void cloud(name.slice(7), request, answer).catch(() => answer.writeHead(500).end());
        const path = join(folder, name.endsWith("/") ? `${name}index.html` : name);
        if (name.includes("\0") || !existsSync(path) || !statSync(path).isFile()) return answer.writeHead(404).end();
        const { size } = statSync(path);
        on_sent(size);
        answer.writeHead(200, { "Content-Type": MIME[extname(path)] ?? "application/octet-stream", "Content-Length": size });
        createReadStream(path).pipe(answer);
    });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
    const [folder = "build-web/site", saves = "build-web/saves", port = "8000"] = process.argv.slice(2);
    serve(folder, saves).listen(Number(port), () => console.log(`The game is at http://localhost:${port}/`));
}
