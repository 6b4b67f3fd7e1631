"use strict";
// A page whose members fail in every way that a real one can; PageCheck in src/diagnostics calls them.
window.fake = {
    number: 4.5,
    echo: (...given) => given,
    fails: () => { throw new Error("on purpose"); },
    circle: () => { const ring = {}; ring.ring = ring; return ring; },
    take: (name) => ({ bytes: new Uint8Array([0, 1, 2]), text: "no buffer" })[name],
    soon: (number) => new Promise((answer) => setTimeout(() => answer({ ok: true, number }), 50)),
    refuses: () => Promise.reject(new Error("on purpose")),
    never: () => new Promise(() => {}),
};

// A wallet that says yes to everything. Its key may stand behind the page's address, so that somebody has the same one
// in two browsers.
addEventListener("wallet-standard:app-ready", async ({ detail }) => {
    const LETTERS = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";
    const given = location.hash.length > 1 ? JSON.parse(decodeURIComponent(location.hash.slice(1))) : null;
    const own = given ? null : await crypto.subtle.generateKey("Ed25519", true, ["sign", "verify"]);
    const key = given ?? await crypto.subtle.exportKey("jwk", own.privateKey);
    const privateKey = await crypto.subtle.importKey("jwk", key, "Ed25519", false, ["sign"]);
    const bytes = Uint8Array.from(atob(key.x.replaceAll("-", "+").replaceAll("_", "/")), (letter) => letter.charCodeAt(0));
    let address = "", number = bytes.reduce((sum, byte) => sum * 256n + BigInt(byte), 0n);
    for (; number > 0n; number /= 58n) address = LETTERS[Number(number % 58n)] + address;
    detail.register({ features: {
        "standard:connect": { connect: async () => ({ accounts: [{ address }] }) },
        "solana:signMessage": { signMessage: async ({ message }) => [{ signature: new Uint8Array(await crypto.subtle.sign("Ed25519", privateKey, message)) }] },
    } });
});
