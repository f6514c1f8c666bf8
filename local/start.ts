import { spawn } from 'node:child_process';
import { join, relative, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { hasDisplay } from '../host/desktop/system.ts';
import { ensureBrowser } from './machine/browser.ts';
import { DATA, inTurn } from './machine/data.ts';
import { buildScreens } from './machine/screens.ts';
import { ALPHA, NEW_CENTRE, PASSWORD } from './sample/index.ts';
import { startServices } from './services.ts';
import { MANNERS } from './stand-ins/manners.ts';

const { values } = parseArgs({
  options: { 'new-centre': { type: 'boolean' }, data: { type: 'string' }, services: { type: 'string' } },
});
const manner = MANNERS.find(known => known === values.services);
if (values.services && !manner) throw new Error(`--services takes one of: ${MANNERS.join(', ')}`);
const forNewCentre = values['new-centre'];
// Each has a database of its own, which ends with it: both can be open at once.
const data = resolve(values.data ?? (forNewCentre ? join(DATA, 'new-centre') : DATA));
const userData = join(data, 'user');

// A signal to npm ends only the shell between us: we follow, in order if everything runs already.
const shell = process.ppid;
setInterval(() => shellRuns() || process.emit('SIGTERM') || process.exit(), 500).unref();

/** Elsewhere a process whose parent has ended gets another; on Windows it keeps the number. */
function shellRuns() {
  try {
    process.kill(shell, 0);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return false;
  }
  return process.ppid === shell;
}

if (hasDisplay()) ensureBrowser();
const services = await inTurn(async () => {
  await buildScreens(); // not meanwhile: where the database is refused, the build would be cut off
  return startServices(data, manner);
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

// The application ends in order, and everything else after it.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => host.kill(signal));
host.on('exit', async code => {
  if (code === 0 && !isRunning) console.log('Morvelo Pro runs already.');
  await services.stop();
  process.exit(code ?? 0);
});
