// Puts all files that the game reads into one, in the form that files::mount knows:  node web/pack.mjs game.pack assets data shaders
// What lies smaller in assets/web/ replaces the file of the same name.
import { createWriteStream, readdirSync, readFileSync, statSync } from "node:fs";
import { once } from "node:events";

const [to, ...folders] = process.argv.slice(2);
const found = folders.flatMap((folder) => readdirSync(folder, { recursive: true }).map((name) => `${folder}/${name}`)).filter((path) => statSync(path).isFile()).sort();
const small = new Map(found.filter((path) => path.startsWith("assets/web/")).map((path) => [path.replace("assets/web/", "assets/"), path]));
const packed = found.filter((path) => !path.startsWith("assets/web/"));
let offset = 0;
const index = JSON.stringify(packed.map((path) => {
    const { size } = statSync(small.get(path) ?? path);
    offset += size;
    return [path, offset - size, size];
}));
const pack = createWriteStream(to);
pack.write(`TOLVPACK ${Buffer.byteLength(index)}\n${index}`);
for (const path of packed) if (!pack.write(readFileSync(small.get(path) ?? path))) await once(pack, "drain");
pack.end();
await once(pack, "finish");
