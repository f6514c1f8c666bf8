import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import { connect, createBridge, type Handler, type OperationName, unwrap } from '../../host/bridge.ts';
import { PASSWORD } from '../../local/sample/index.ts';
import { note } from './failures.ts';

const ROOT = join(import.meta.dirname, '../..');

export type Environment = Record<string, string>;
export type Host = Awaited<ReturnType<typeof startHost>>;

type Answer<N> = N extends OperationName ? Awaited<ReturnType<Handler<N>>> : any;

/** Settings for a host without a window, whose clock and key store belong to the test. */
export const ownSystem = (folder: string) => ({
  NODE_OPTIONS: `--import ${new URL('preload.ts', import.meta.url)}`, // as a URL, because the path may contain a blank
  TEST_CLOCK_OFFSET: '0',
  TEST_KEY_STORE: join(folder, 'test-keys.json'),
  MORVELO_WINDOW: 'none',
});

/** Connects to a host as the page does. */
export function connectTo(pageUrl: string) {
  const { host, searchParams } = new URL(pageUrl);
  const connection = connect(`ws://${host}`, searchParams.get('key') ?? '');
  return {
    connection,
    api: createBridge(async (name, value) => unwrap(await connection.request(name, value))),
  };
}

/** Starts the real host in its own process, without a window. */
export async function startHost(userData: string, settings: Environment) {
  const key = randomBytes(16).toString('hex');
  let environment: Environment = {
    ...ownSystem(userData),
    ...settings,
    MORVELO_USER_DATA: userData,
    MORVELO_WINDOW_KEY: key,
  };
  let log = '';
  const addToLog = (text: string) => {
    log += text;
    note(text);
  };
  let running = await launch(environment, key, addToLog);

  const call = async <N extends string>(name: N, value?: unknown): Promise<Answer<N>> =>
    unwrap(await running.connection.request(name, value)) as Answer<N>;

  return {
    userData,
    get log() {
      return log;
    },
    get pid() {
      return running.pid;
    },
    get origin() {
      return running.origin;
    },
    /** With the secret that lets the page connect. */
    get pageUrl() {
      return running.pageUrl;
    },
    /** Sends one request, as the page does. */
    call,
    /** The same with the page's own methods: `host.api.groups.create(input)`. */
    api: createBridge(call),
    signIn: (email: string, password = PASSWORD) => call('auth.signIn', { email, password }),
    async setClockOffset(offset: number) {
      environment.TEST_CLOCK_OFFSET = String(offset);
      await running.setClockOffset(offset);
    },
    async restart({ env = {} }: { env?: Environment } = {}) {
      await running.stop();
      environment = { ...environment, ...env };
      running = await launch(environment, key, addToLog);
    },
    stop: () => running.stop(),
  };
}

async function launch(env: Environment, key: string, onOutput: (text: string) => void) {
  const child = spawn(process.execPath, ['host/main.ts'], {
    cwd: ROOT,
    env: {
      PATH: process.env.PATH,
      HOME: process.env.HOME,
      NODE_COMPILE_CACHE: 'node_modules/.cache/node', // halves the time to start
      ...env,
    },
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  const ended = once(child, 'exit');
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.on('data', data => {
      output += data;
      onOutput(String(data));
    });
  }

  const ready = await Promise.race([once(child, 'message'), ended.then(() => null)]);
  if (!ready) throw new Error(`The host ended before it was ready:\n${output}`);
  const { origin } = ready[0];
  const pageUrl = `${origin}/?key=${key}`;
  const { connection } = connectTo(pageUrl);

  return {
    pid: child.pid as number,
    origin: origin as string,
    pageUrl,
    connection,
    async setClockOffset(clockOffset: number) {
      child.send({ clockOffset });
      await once(child, 'message');
    },
    async stop() {
      connection.close();
      child.kill();
      await ended;
    },
  };
}
