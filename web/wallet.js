"use strict";
// Signing in with a wallet, and the player's progress on the server: see server.mjs. Where the server keeps none, the
// game finds neither member and offers no wallet.

// The game waits for this, or it would offer no wallet to who is signed in: see page.js.
window.zgSignedIn = (async () => {
    const found = [];
    const heard = { register: (...wallets) => { found.push(...wallets); return () => {}; } };
    addEventListener("wallet-standard:register-wallet", (event) => event.detail(heard));
    dispatchEvent(new CustomEvent("wallet-standard:app-ready", { detail: heard }));

    const ask = async (what, given) => {
        const answer = await fetch(`cloud/${what}`, given && { method: "POST", body: JSON.stringify(given) });
        if (!answer.ok) throw new Error(`${what}: ${answer.status}`);
        return answer.json();
    };
    const session_of = ({ address }) => (address ? { address, short: `${address.slice(0, 4)}…${address.slice(-4)}`, chain: "solana" } : {});
    const session = await ask("session").then(session_of, () => null);
    if (!session) return;

    window.zgAuth = {
        session,
        async open() {
            const wallet = found.find(({ features }) => features["solana:signMessage"] && features["standard:connect"]);
            if (!wallet) return alert("No wallet was found in this browser. Phantom and MetaMask work here.");
            try {
                const { accounts: [account] } = await wallet.features["standard:connect"].connect();
                const { word, site } = await ask("word");
                const text = `Sign in to Calvessa at ${site} with ${account.address}. This costs nothing. ${word}`;
                const [{ signature }] = await wallet.features["solana:signMessage"].signMessage({ account, message: new TextEncoder().encode(text) });
                await ask("in", { address: account.address, word, signature: btoa(String.fromCharCode(...signature)) });
                this.session = session_of(account);
            } catch (error) {
                console.warn(`Not signed in: ${error.message}`);       // or the player said no
            }
        },
        disconnect() {
            this.session = {};
            ask("out", {}).catch(() => {});
        },
    };

    // The game waits for every answer, so there always is one. Whoever the server doesn't know any more is signed out, and
    // the server's time is told on this device's clock.
    const answered = (promise) => promise.then((answer) => {
        if (answer.guest) window.zgAuth.session = {};
        if (answer.updated_at) answer.updated_at += Date.now() / 1000 - answer.now;
        return answer;
    }, () => ({ ok: false })).then(JSON.stringify);

    // What was staged is kept until a save has succeeded that is as new.
    let staged = null;
    window.ZGWallet = {
        cloudLoad: () => answered(ask("load")),
        cloudSave: (data, revision, force) => {
            const before = staged;
            return answered(ask("save", { data, revision, force }).then((answer) => {
                if (answer.ok && staged === before) staged = null;
                else if (answer.ok) staged.revision = answer.revision;
                return answer;
            }));
        },
        stageSnapshot: (data, revision) => { staged = { data, revision, force: false }; },
    };
    addEventListener("pagehide", () => staged && navigator.sendBeacon("cloud/save", JSON.stringify(staged)));
})();
