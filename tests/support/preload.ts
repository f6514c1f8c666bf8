import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { registerHooks, syncBuiltinESMExports } from 'node:module';
import os from 'node:os';

/* Loaded into a test's host before its own code. Replaces the system's clock and key store. */

const SystemDate = Date;
let offset = Number(process.env.TEST_CLOCK_OFFSET);

globalThis.Date = class extends SystemDate {
  constructor(...values: [number]) {
    super(...(values.length > 0 ? values : ([SystemDate.now() + offset] as [number])));
  }
  static override now() {
    return SystemDate.now() + offset;
  }
} as DateConstructor;

// Otherwise the host would think that the user has set the computer's clock.
const systemUptime = os.uptime;
os.uptime = () => systemUptime() + offset / 1000;
syncBuiltinESMExports();

process.on('message', ({ clockOffset }: { clockOffset: number }) => {
  offset = clockOffset;
  process.send?.({ clockOffset });
});

// Otherwise the host would keep running after an interrupted test run.
process.on('disconnect', () => process.exit());

const keyStore = process.env.TEST_KEY_STORE ?? '';

/** Replaces the class of `@napi-rs/keyring`. The keys are kept in a file. */
class AsyncEntry {
  readonly #name: string;
  constructor(service: string, username: string) {
    if (keyStore === 'none') throw new Error('No key store');
    this.#name = `${service}/${username}`;
  }
  async getPassword() {
    return readKeys()[this.#name] ?? null;
  }
  async setPassword(password: string) {
    writeFileSync(keyStore, JSON.stringify({ ...readKeys(), [this.#name]: password }));
  }
}

function readKeys(): Record<string, string> {
  return existsSync(keyStore) ? JSON.parse(readFileSync(keyStore, 'utf8')) : {};
}

Object.assign(globalThis, { testKeyring: { AsyncEntry } });
const KEYRING = 'data:text/javascript,export const { AsyncEntry } = globalThis.testKeyring;';

registerHooks({
  resolve: (specifier, context, next) =>
    specifier === '@napi-rs/keyring' ? { url: KEYRING, shortCircuit: true } : next(specifier, context),
});
