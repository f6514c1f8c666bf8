import { createPrivateKey, generateKeyPairSync } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { userDataFolder } from '../host/desktop/system.ts';
import manifest from '../package.json' with { type: 'json' };

/** Outside the project, so that it isn't lost when the project is cloned again. */
const keyFile = () =>
  process.env.RELEASE_KEY_FILE ?? join(userDataFolder(`${manifest.productName} Releases`), 'signing-key.pem');

/** Installations only take updates that are signed with this key. */
export function readReleaseKey() {
  const file = keyFile();
  if (existsSync(file)) return createPrivateKey(readFileSync(file, 'utf8'));
  throw new Error(
    `No signing key in ${file}. If releases are out, bring back the key that signed them: no installation takes another's. Else \`npm run release-key\` makes one.`,
  );
}

/** Never replaces an existing key. */
export function makeReleaseKey() {
  const file = keyFile();
  if (existsSync(file)) return file;
  const { privateKey } = generateKeyPairSync('ed25519');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600, flag: 'wx' });
  return file;
}

if (import.meta.main) {
  console.log(`The key that signs releases is in ${makeReleaseKey()}
Keep a copy in a safe place: without it no installation takes another update.`);
}
