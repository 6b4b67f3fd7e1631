// Knows who somebody is: a wallet signs a word of ours and gets a cookie for it. Both carry their own proof, so a stranger can
// crowd out nobody's, however many he asks for. Only what is over before its time is remembered, also over a restart.
import { createHmac, createPublicKey, randomBytes, timingSafeEqual, verify } from "node:crypto";
import { appendFileSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const LOGIN_TIME = 300_000, SIGNED_IN = 30 * 86_400_000;    // ms
const MOST = 200_000;                            // words and sign-ins that are remembered as over; then the oldest go
const LETTERS = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";

// A wallet's address is its public key in base 58.
function key_of(address) {
    let number = 0n;
    for (const letter of address) number = number * 58n + BigInt(LETTERS.indexOf(letter));
    return createPublicKey({ format: "jwk", key: { kty: "OKP", crv: "Ed25519", x: Buffer.from(number.toString(16).padStart(64, "0"), "hex").toString("base64url") } });
}

// It names the site, so that no other one can have it signed and use it here.
export const sentence = (site, address, word) => `Sign in to Calvessa at ${site} with ${address}. This costs nothing. ${word}`;

function signed(site, address, word, signature) {
    try {
        return /^[1-9A-HJ-NP-Za-km-z]{32,44}$/.test(address) && verify(null, Buffer.from(sentence(site, address, word)), key_of(address), Buffer.from(signature, "base64"));
    } catch {
        return false;                            // no key, or no signature
    }
}

// What is over before its time, by number and until when it would have counted: a line each in a file.
class Over {
    #until = new Map();
    #lines = 0;

    constructor(file) {
        this.file = file;
        for (const line of existsSync(file) ? readFileSync(file, "utf8").split("\n") : []) {
            const [number, until] = line.split(" ");
            if (Number(until) > Date.now()) this.#until.set(number, Number(until));
        }
        this.#write_anew();
    }

    has = (number) => this.#until.has(number);

    add(number, until) {
        this.#until.set(number, until);
        if (this.#until.size > MOST) this.#until.delete(this.#until.keys().next().value);
        try {
            appendFileSync(this.file, `${number} ${until}\n`);
            if (++this.#lines > 2 * MOST) this.#write_anew();
        } catch {}                               // the disk is full: it is forgotten with a restart
    }

    #write_anew() {
        for (const [number, until] of this.#until) if (until <= Date.now()) this.#until.delete(number);
        writeFileSync(`${this.file}.part`, [...this.#until].map(([number, until]) => `${number} ${until}\n`).join(""));
        renameSync(`${this.file}.part`, this.file);
        this.#lines = this.#until.size;
    }
}

export class Doorkeeper {
    #key;
    #over;

    // The folder holds the key that proves a word and a cookie to be ours. Nobody else may read it.
    constructor(folder, site) {
        this.site = site;
        mkdirSync(folder, { recursive: true });
        const file = join(folder, "key");
        if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString("hex"), { mode: 0o600, flag: "wx" });
        this.#key = readFileSync(file, "utf8");
        this.#over = { word: new Over(join(folder, "words_over")), player: new Over(join(folder, "sign_ins_over")) };
    }

    #proof = (text) => createHmac("sha256", this.#key).update(text).digest("base64url");

    #give(kind, time, address = "") {
        const text = [kind, (Date.now() + time).toString(36), randomBytes(12).toString("hex"), address].join(".");
        return `${text}.${this.#proof(text)}`;
    }

    // null: not ours, too old, or over
    #read(kind, given) {
        const at = String(given).lastIndexOf("."), text = String(given).slice(0, Math.max(at, 0));
        const proof = Buffer.from(String(given).slice(at + 1)), wanted = Buffer.from(this.#proof(text));
        if (proof.length !== wanted.length || !timingSafeEqual(proof, wanted)) return null;
        const [its_kind, time, number, address] = text.split("."), until = parseInt(time, 36);
        return its_kind === kind && until > Date.now() && !this.#over[kind].has(number) ? { number, until, address } : null;
    }

    #end(kind, given) {
        const found = this.#read(kind, given);
        if (found) this.#over[kind].add(found.number, found.until);
        return found;
    }

    word = () => this.#give("word", LOGIN_TIME);

    // A cookie's text, or null. A word is good for one try.
    let_in = ({ address, word, signature }) =>
        this.#end("word", word) && signed(this.site, String(address), word, String(signature)) ? `player=${this.#give("player", SIGNED_IN, address)}; Path=/; Max-Age=${SIGNED_IN / 1000}; HttpOnly; SameSite=Strict` : null;

    #cookie = (request) => /(?:^|; )player=([\w.-]+)/.exec(request.headers.cookie ?? "")?.[1];
    who = (request) => this.#read("player", this.#cookie(request))?.address;
    let_out = (request) => void this.#end("player", this.#cookie(request));
}
