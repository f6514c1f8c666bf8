import { readFileSync, writeFileSync } from 'node:fs';

/*
 * drizzle-orm has 447 entry points, and Node.js reads their list again for each of its files. That takes more than a
 * second at every start, so the ones that we don't use are removed.
 */
const ENTRY_POINTS = ['.', './casing', './node-postgres', './pg-core'];

const file = new URL('../node_modules/drizzle-orm/package.json', import.meta.url);
const manifest = JSON.parse(readFileSync(file, 'utf8'));
const kept = Object.entries(manifest.exports).filter(([name]) => ENTRY_POINTS.includes(name));
writeFileSync(file, JSON.stringify({ ...manifest, exports: Object.fromEntries(kept) }, null, 2));
