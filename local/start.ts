import { spawn } from 'node:child_process';
import { join, relative, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { hasDisplay } from '../host/desktop/system.ts';
import { ensureBrowser } from './machine/browser.ts';
import { DATA, oneAtATime } from './machine/data.ts';
import { buildScreens } from './machine/screens.ts';
import { ALPHA, NEW_CENTRE, PASSWORD } from './sample/index.ts';
import { startServices } from './services.ts';
import { FAULTS } from './stand-ins/faults.ts';

const { values } = parseArgs({
  options: { 'new-centre': { type: 'boolean' }, data: { type: 'string' }, services: { type: 'string' } },
});
const fault = FAULTS.find(known => known === values.services);
if (values.services && !fault) throw new Error(`--services takes one of: ${FAULTS.join(', ')}`);
const forNewCentre = values['new-centre'];
// With its own folder, the new centre can be open at the same time as the sample centre.
const data = resolve(values.data ?? (forNewCentre ? join(DATA, 'new-centre') : DATA));
const userData = join(data, 'user');

// A signal to npm only ends the shell that started us, so we end when that shell does.
const shell = process.ppid;
setInterval(() => shellRuns() || process.emit('SIGTERM') || process.exit(), 500).unref();

/** When the shell ends, `process.ppid` changes, except on Windows. */
function shellRuns() {
  try {
    process.kill(shell, 0);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return false;
  }
  return process.ppid === shell;
}

if (hasDisplay()) ensureBrowser();
const services = await oneAtATime(async () => {
  await buildScreens(); // first, because `startServices` can end this process
  return startServices(data, fault);
});

const host = spawn(process.execPath, ['host/main.ts'], {
  cwd: join(import.meta.dirname, '..'),
  env: {
    ...process.env,
    ...services.settings,
    NODE_COMPILE_CACHE: 'node_modules/.cache/node',
    MORVELO_USER_DATA: userData,
    TENANT_ID: forNewCentre ? NEW_CENTRE.id : ALPHA,
  },
  stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
});

let isRunning = false;
host.on('message', ({ url }: { url: string | null }) => {
  isRunning = true;
  console.log(`
Morvelo Pro runs, with PostgreSQL and its outside services on this machine. Its data is in ${relative('', data)}.
${forNewCentre ? 'This centre begins without users: create its first administrator.' : signInHint()}
${url ? `There is no display here. Open this address in a browser on this machine; it works once:\n${url}` : ''}`);
});

function signInHint() {
  return `Sign in as owner@alpha.test, admin@, moderator@, teacher@ or staff@alpha.test, with the password ${PASSWORD}`;
}

// The application ends first, then the services that it uses.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => host.kill(signal));
host.on('exit', async code => {
  if (code === 0 && !isRunning) console.log('Morvelo Pro runs already.');
  await services.stop();
  process.exit(code ?? 0);
});
