import dns, { type LookupAddress } from 'node:dns';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { registerHooks, syncBuiltinESMExports } from 'node:module';
import os from 'node:os';

/* Loaded into a test's host before its own code. Replaces the system's clock, key store and network. */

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

/* `far.test` is this machine behind a slow line. It has two more addresses, which never answer. */
const FAR: LookupAddress[] = [
  { address: '2001:db8::1', family: 6 },
  { address: '127.0.0.77', family: 4 },
  { address: '2001:db8::2', family: 6 },
];
const OPENING_MS = 600;

const systemLookup = dns.lookup as (...args: unknown[]) => void;
function lookup(name: string, options: object, done: (error: null, addresses: LookupAddress[]) => void) {
  if (name !== 'far.test') return systemLookup(name, options, done);
  const isIPv4First = dns.getDefaultResultOrder() === 'ipv4first';
  done(null, isIPv4First ? FAR.toSorted((a, b) => a.family - b.family) : FAR);
}
Object.assign(dns, { lookup });

type Connect = (request: object, address: string, port: number) => number;
const { TCP } = (
  process as unknown as { binding(name: string): { TCP: { prototype: Record<string, Connect> } } }
).binding('tcp_wrap');
const { connect, connect6 } = TCP.prototype as { connect: Connect; connect6: Connect };
TCP.prototype.connect = function (request, address, port) {
  if (address !== '127.0.0.77') return connect.call(this, request, address, port);
  setTimeout(() => connect.call(this, request, '127.0.0.1', port), OPENING_MS);
  return 0;
};
TCP.prototype.connect6 = function (request, address, port) {
  return address.startsWith('2001:db8:') ? 0 : connect6.call(this, request, address, port);
};
