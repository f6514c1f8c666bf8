import { readFileSync, writeFileSync } from 'node:fs';
import { registerHooks } from 'node:module';

/*
 * Loaded into a host that a test starts, before the host's own code. It brings what a test sets and an operating
 * system otherwise gives: the clock, and the user's key store.
 */

const SystemDate = Date;
let offset = 0;

globalThis.Date = class extends SystemDate {
  constructor(...values: [number]) {
    super(...(values.length > 0 ? values : ([SystemDate.now() + offset] as [number])));
  }
  static override now() {
    return SystemDate.now() + offset;
  }
} as DateConstructor;

function setClock(instant: number | null) {
  offset = instant === null ? 0 : instant - SystemDate.now();
}

if (process.env.TEST_CLOCK) setClock(Number(process.env.TEST_CLOCK));
process.on('message', ({ clock }: { clock: number | null }) => {
  setClock(clock);
  process.send?.({ clock });
});
process.on('disconnect', () => process.exit()); // the test process is gone

const keyStore = process.env.TEST_KEY_STORE ?? '';

/** Stands in for the operating system's key store; the file holds one test's keys. */
class Entry {
  readonly #name: string;
  constructor(service: string, username: string) {
    if (keyStore === 'none') throw new Error('No key store');
    this.#name = `${service}/${username}`;
  }
  getPassword() {
    return readKeys()[this.#name] ?? null;
  }
  setPassword(password: string) {
    writeFileSync(keyStore, JSON.stringify({ ...readKeys(), [this.#name]: password }));
  }
  deletePassword() {
    const { [this.#name]: found, ...others } = readKeys();
    writeFileSync(keyStore, JSON.stringify(others));
    return found !== undefined;
  }
}

function readKeys(): Record<string, string> {
  try {
    return JSON.parse(readFileSync(keyStore, 'utf8'));
  } catch {
    return {};
  }
}

Object.assign(globalThis, { testKeyring: { Entry, AsyncEntry: Entry } });
const KEYRING = 'export const { Entry, AsyncEntry } = globalThis.testKeyring;';

registerHooks({
  resolve: (specifier, context, next) =>
    specifier === '@napi-rs/keyring'
      ? { url: `data:text/javascript,${encodeURIComponent(KEYRING)}`, shortCircuit: true }
      : next(specifier, context),
});
