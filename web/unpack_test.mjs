// Loading over lines that break:  node --test web/unpack_test.mjs
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { createServer } from "node:http";
import { test } from "node:test";
import { runInThisContext } from "node:vm";
import { gzipSync } from "node:zlib";

globalThis.onmessage = null;
const unpacked = runInThisContext(`${readFileSync("web/unpack.js", "utf8")}; unpacked`);

test("a file arrives whole, wherever its line breaks", async () => {
    const bytes = Buffer.from(Array.from({ length: 50000 }, (_, i) => (i * i) >> 7 & 255)), packed = gzipSync(bytes);
    for (const breaks_at of [1, 20000, packed.length]) {
        let asked = 0;
        const server = createServer((request, answer) => {
            const from = Number(/\d+/.exec(request.headers.range ?? "0"));
            if (from >= packed.length) return answer.writeHead(416).end();
            answer.writeHead(from ? 206 : 200, { ETag: "one" });     // of no known length, so that it can break after the last byte
            if (asked++) answer.end(packed.subarray(from));
            else answer.write(packed.subarray(0, breaks_at), () => setTimeout(() => answer.destroy(), 50));
        });
        await new Promise((ready) => server.listen(0, "127.0.0.1", ready));
        const news = [];
        try {
            const whole = await unpacked(`http://127.0.0.1:${server.address().port}/`, (one) => news.push(one));
            assert.equal(Buffer.compare(Buffer.from(whole), bytes), 0, `broken after ${breaks_at} bytes`);
        } finally {
            server.close();
        }
        const broke = news.findLastIndex((one) => one.broken);
        assert.ok(broke >= 0 && news.slice(broke).some((one) => one.got === packed.length), "the visitor reads that the line is back");
    }
});
