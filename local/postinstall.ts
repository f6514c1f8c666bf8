import { readFileSync, writeFileSync } from 'node:fs';

/*
 * drizzle-orm names 447 entry points, and Node.js reads that list anew for each of its files: a second or more at
 * every start of the host and of every test file. We need a few of them.
 */
const ENTRY_POINTS = ['.', './casing', './node-postgres', './pg-core'];

const file = new URL('../node_modules/drizzle-orm/package.json', import.meta.url);
const manifest = JSON.parse(readFileSync(file, 'utf8'));
const kept = Object.entries(manifest.exports).filter(([name]) => ENTRY_POINTS.includes(name));
writeFileSync(file, JSON.stringify({ ...manifest, exports: Object.fromEntries(kept) }, null, 2));
