import { createPrivateKey, generateKeyPairSync } from 'node:crypto';
import { constants, copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { userDataFolder } from '../host/desktop/system.ts';
import { readText } from '../host/files.ts';
import manifest from '../package.json' with { type: 'json' };

/** Where earlier builds made it, in a folder that people delete to begin anew. */
const FORMER_PLACE = join(import.meta.dirname, '../.data/release-key.pem');

/** Outside the project, which is fetched anew now and then. */
const keyFile = () =>
  process.env.RELEASE_KEY_FILE ?? join(userDataFolder(`${manifest.productName} Releases`), 'signing-key.pem');

/** The key that signs releases: installations take updates from its owner only. */
export function readReleaseKey() {
  const file = keyFile();
  if (existsSync(file)) return createPrivateKey(readFileSync(file, 'utf8'));
  throw new Error(
    `No signing key in ${file}. If releases are out, bring back the key that signed them: no installation takes another's. Else \`npm run release-key\` makes one.`,
  );
}

/** Never replaces one. */
export function makeReleaseKey() {
  const file = keyFile();
  if (existsSync(file)) return file;
  const { privateKey } = generateKeyPairSync('ed25519');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600, flag: 'wx' });
  return file;
}

/** Fails if another key is in use: with several copies of the project, only its user knows which one is right. */
export function moveReleaseKey(from = FORMER_PLACE) {
  const file = keyFile();
  if (process.env.RELEASE_KEY_FILE || !existsSync(from)) return;
  if (existsSync(file)) {
    if (readText(from) === readText(file)) return;
    throw new Error(
      `Two different signing keys: ${file} is in use, and ${from} is another. Installations take updates of one only. Delete the other, or put it in the first one's place if it signed the releases that are out.`,
    );
  }
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  copyFileSync(from, file, constants.COPYFILE_EXCL); // it may be another disk
  rmSync(from);
  console.log(`The key that signs releases is now in ${file}`);
}

if (import.meta.main) {
  moveReleaseKey();
  console.log(`The key that signs releases is in ${makeReleaseKey()}
Keep a copy in a safe place: without it no installation takes another update.`);
}
