// Signing in and keeping progress:  node --test web/server_test.mjs
import assert from "node:assert/strict";
import { generateKeyPairSync, sign } from "node:crypto";
import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { get as ask } from "node:http";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, before, test } from "node:test";

import { Doorkeeper, sentence } from "./doorkeeper.mjs";
import { serve } from "./server.mjs";

const LETTERS = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";
const saves = mkdtempSync(join(tmpdir(), "tolvgame-saves-"));
const SITE = "play.example";
let room = 1e12;
const server = serve("web", saves, { site: SITE, room: () => room });
let home = "";
before(() => new Promise((ready) => server.listen(0, "127.0.0.1", () => { home = `http://127.0.0.1:${server.address().port}`; ready(); })));
after(() => { server.close(); rmSync(saves, { recursive: true }); });

function wallet() {
    const { publicKey, privateKey } = generateKeyPairSync("ed25519");
    let number = BigInt(`0x${Buffer.from(publicKey.export({ format: "jwk" }).x, "base64url").toString("hex")}`), address = "";
    for (; number > 0n; number /= 58n) address = LETTERS[Number(number % 58n)] + address;
    return { address, privateKey };
}

async function post(path, given, headers = {}) {
    const answer = await fetch(`${home}/cloud/${path}`, { method: "POST", body: JSON.stringify(given), headers });
    return { status: answer.status, cookie: answer.headers.get("set-cookie")?.split(";")[0], ...(answer.ok ? await answer.json() : {}) };
}
const get = async (path, headers = {}) => (await fetch(`${home}/cloud/${path}`, { headers })).json();
const signature = ({ address, privateKey }, word, site = SITE) => sign(null, Buffer.from(sentence(site, address, word)), privateKey).toString("base64");

test("a wallet's progress is its own, and a newer one is not overwritten unasked", async () => {
    const me = wallet(), { word } = await get("word");
    const { cookie } = await post("in", { address: me.address, word, signature: signature(me, word) });
    assert.deepEqual(await get("session", { cookie }), { address: me.address });
    assert.deepEqual(await get("load", { cookie }), { ok: true, exists: false, revision: 0 });

    const save = async (data, revision, force = false) => { const { ok, conflict } = await post("save", { data, revision, force }, { cookie }); return ok || (conflict && "conflict"); };
    assert.equal(await save("one", 0), true);
    assert.equal(await save("two", 0), "conflict");
    assert.equal(await save("three", 0, true), true);
    const { data, revision } = await get("load", { cookie });
    assert.deepEqual([data, revision], ["three", 2]);

    assert.deepEqual(await get("load"), { ok: false, guest: true });
    assert.equal((await post("save", { data: "x", revision: 2 })).guest, true);
    assert.equal((await post("save", { data: "x", revision: 2 }, { cookie, origin: "http://elsewhere.example" })).status, 400);
    await post("out", {}, { cookie });
    assert.deepEqual(await get("session", { cookie }), { address: "" });
});

test("nobody gets in without the wallet's own signature on a fresh word", async () => {
    const me = wallet(), other = wallet(), { word } = await get("word");
    const fresh = (await get("word")).word;
    const cases = {
        "another wallet's signature": { address: me.address, word, signature: signature({ ...other, address: me.address }, word) },
        "what another site had signed": { address: me.address, word: fresh, signature: signature(me, fresh, "elsewhere.example") },
        "a word of one's own": { address: me.address, word: "mine", signature: signature(me, "mine") },
        "an address that is a path": { address: "../../index", word: (await get("word")).word, signature: "" },
        "nothing": {},
    };
    for (const [why, given] of Object.entries(cases)) assert.equal((await post("in", given)).status, 403, why);
    assert.equal((await post("in", { address: me.address, word, signature: signature(me, word) })).status, 403, "a word is good for one try");
});

test("no stranger signs anybody out, nor does a restart, and who has left stays out", () => {
    const folder = mkdtempSync(join(saves, "door-")), door = new Doorkeeper(folder, SITE), me = wallet(), stranger = wallet();
    const sign_in = (one, word = door.word()) => door.let_in({ address: one.address, word, signature: signature(one, word) });
    const visit = (cookie) => ({ headers: { cookie: cookie.split(";")[0] } }), word = door.word(), used = door.word();
    const mine = visit(sign_in(me, used)), left = visit(sign_in(me));
    for (let tries = 0; tries < 10_001; ++tries) sign_in(stranger);
    door.let_out(left);
    for (const now of [door, new Doorkeeper(folder, SITE)]) {
        assert.deepEqual([now.who(mine), now.who(left)], [me.address, undefined]);
        assert.equal(now.let_in({ address: me.address, word: used, signature: signature(me, used) }), null, "a word counts once");
    }
    assert.ok(sign_in(me, word), "a word from before counts still");
    assert.equal(new Doorkeeper(mkdtempSync(join(saves, "door-")), SITE).who(mine), undefined, "another server's cookie");
    assert.equal(statSync(join(folder, "key")).mode & 0o077, 0);
});

test("the last of the disk is for those who have a save", async () => {
    const sign_in = async (one) => { const { word } = await get("word"); return (await post("in", { address: one.address, word, signature: signature(one, word) }, { origin: `https://${SITE}` })).cookie; };
    const [old, fresh] = [await sign_in(wallet()), await sign_in(wallet())], save = async (cookie) => (await post("save", { data: "story", revision: 0, force: true }, { cookie })).ok;
    assert.equal(await save(old), true);
    room = 1e6;
    assert.deepEqual([await save(old), await save(fresh)], [true, false]);
    room = 1e12;
});

test("a damaged save keeps nobody from playing on, and letters of several bytes stay whole", async () => {
    const me = wallet(), { word } = await get("word");
    const { cookie } = await post("in", { address: me.address, word, signature: signature(me, word) });
    writeFileSync(join(saves, `${me.address}.json`), "{ half of it");
    assert.deepEqual(await get("load", { cookie }), { ok: true, exists: false, revision: 0 });
    const long = "é→🏁".repeat(20_000);
    assert.equal((await post("save", { data: long, revision: 7 }, { cookie })).revision, 8);
    assert.equal((await get("load", { cookie })).data, long);
});

test("a broken-off download closes its file", async () => {
    const open_files = () => readdirSync("/proc/self/fd").length, before = open_files();
    const large = join(saves, "large");
    writeFileSync(large, Buffer.alloc(30_000_000));
    const other = serve(saves, saves);
    await new Promise((ready) => other.listen(0, "127.0.0.1", ready));
    const broken = () => new Promise((done) => ask(`http://127.0.0.1:${other.address().port}/large`, (answer) => answer.once("data", () => (answer.destroy(), done()))));
    await Promise.all(Array.from({ length: 40 }, broken));
    const hasty = connect(other.address().port, "127.0.0.1").on("error", () => {});
    hasty.write("GET /large HTTP/1.1\r\nHost: x\r\n\r\n".repeat(500));          // all at once, and reads nothing
    await new Promise((later) => setTimeout(later, 300));
    hasty.destroy();
    await new Promise((later) => setTimeout(later, 300));
    other.close();
    assert.ok(open_files() < before + 10, `${open_files()} files are open, ${before} were`);
});

test("who comes again loads only what is new, and music can start in the middle", async () => {
    const first = await fetch(`${home}/page.js`), mark = first.headers.get("etag"), whole = await first.text();
    assert.equal((await fetch(`${home}/page.js`, { headers: { "If-None-Match": mark } })).status, 304);
    for (const [range, wanted] of [["bytes=5-9", whole.slice(5, 10)], ["bytes=-4", whole.slice(-4)], ["bytes=10-", whole.slice(10)]]) {
        const part = await fetch(`${home}/page.js`, { headers: { Range: range } });
        assert.deepEqual([part.status, await part.text()], [206, wanted], range);
    }
});

test("only the page's own files are given out", async () => {
    for (const [path, status] of [["/", 200], ["/page.js", 200], ["/..%2FREADME.md", 404], ["/%2e%2e/check", 404], ["/none", 404], ["/%", 200]])
        assert.equal((await fetch(home + path)).status, status, path);
});

test("the last stories that a save took the place of are kept", async () => {
    const me = wallet(), { word } = await get("word");
    const { cookie } = await post("in", { address: me.address, word, signature: signature(me, word) });
    for (let story = 0; story < 8; ++story) await post("save", { data: `story ${story}`, revision: 0, force: true }, { cookie });
    const older = [1, 2, 3, 4, 5, 6].map((number) => join(saves, `${me.address}.${number}.json`)).filter(existsSync).map((file) => JSON.parse(readFileSync(file)).data);
    assert.deepEqual(older, ["story 6", "story 5", "story 4", "story 3", "story 2"]);
});

test("who connects and says nothing keeps nobody out", async () => {
    const port = Number(new URL(home).port), silent = Array.from({ length: 300 }, () => connect(port, "127.0.0.1").on("error", () => {}));
    await new Promise((later) => setTimeout(later, 200));
    assert.equal((await fetch(home)).status, 200);
    assert.ok(silent.filter((socket) => socket.closed).length >= 100);
    for (const socket of silent) socket.destroy();
});
