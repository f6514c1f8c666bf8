import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { openPool } from '../../db/connection.ts';
import { Handle } from '../../db/handle.ts';
import { ALPHA, PASSWORD } from '../../local/sample/index.ts';
import { startControlService } from '../../local/stand-ins/control.ts';
import { startStandIns } from '../../local/stand-ins/index.ts';
import type { Reply } from '../../local/stand-ins/listen.ts';
import { closePages, openBrowser, openContexts, withoutBlur } from './browser.ts';
import { createBuilders } from './builders.ts';
import { createEarlierRows } from './earlier.ts';
import { note, notePageError } from './failures.ts';
import { prepareGrounds } from './global-setup.ts';
import { type Environment, type Host, startHost } from './host.ts';
import { PATIENCE_MS } from './patience.ts';
import { startRelay } from './relay.ts';
import { running } from './running.ts';
import { copyTemplate } from './template.ts';

export type Ground = Awaited<ReturnType<typeof startGround>>;
export type { Host };

type Answer = Reply & { delayMs?: number };
type Answerer = Answer | ((body: any) => Answer | Promise<Answer>);

export interface WindowOptions {
  language?: 'ar' | 'en';
  theme?: 'light' | 'dark';
  /** As on a new installation, before language and theme are chosen. */
  firstRun?: boolean;
  /** The first page, such as `/semesters`. */
  path?: string;
}

export interface GroundOptions {
  /** Each centre has its own database login, which can only reach its own rows. */
  ownLogins?: boolean;
  /** For hosts and pages, such as `Africa/Cairo`; without it, this machine's. */
  timeZone?: string;
}

/** A separate database and separate outside services, with any number of hosts and pages. */
export async function startGround({ ownLogins, timeZone = process.env.TZ }: GroundOptions = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'morvelo-ground-'));
  const sharedServer = process.env.TEST_POSTGRES_URL;
  const server = sharedServer ? { url: sharedServer, stop: async () => {} } : await prepareGrounds();
  const database = await copyTemplate(server.url);
  const pool = openPool(database.url);
  const relay = await startRelay(Number(new URL(database.url).port));
  const db = new Handle(pool);
  const standIns = await startStandIns({ folder });
  const { storage, mail } = standIns.services;

  const requests: { name: string; body: any; at: Date }[] = [];
  const answers = new Map<string, Answerer>();
  const control = await startControlService({
    databaseUrl: database.url,
    databasePort: relay.port,
    storage,
    mailUrl: mail.url,
    secret: 'test',
    ownLogins,
    async now() {
      await clocksSet;
      return new Date(now());
    },
    async intercept(name, body) {
      requests.push({ name, body, at: new Date() });
      const answer = answers.get(name);
      const reply = typeof answer === 'function' ? await answer(body) : answer;
      if (reply?.delayMs) await sleep(reply.delayMs);
      return reply && ('status' in reply || 'body' in reply) ? reply : undefined; // only delayed
    },
  });

  const hosts: Host[] = [];
  let clockOffset = 0;
  /** The control service waits for this. Otherwise hosts with the old time would correct their clock by its answers. */
  let clocksSet: Promise<unknown> = Promise.resolve();
  const now = () => Date.now() + clockOffset;
  const make = createBuilders(db, now);

  running.add(stop);
  async function stop() {
    running.delete(stop);
    await closePages();
    await Promise.all(hosts.map(host => host.stop()));
    await Promise.all([control.stop(), pool.end()]);
    standIns.stop();
    relay.stop();
    await database.drop();
    await server.stop();
    await rm(folder, { recursive: true, force: true });
  }

  return {
    database: {
      /** With the rights of the database's owner, who sees every centre. */
      url: database.url,
      db,
      async query<Row = any>(sql: string, params?: unknown[]): Promise<Row[]> {
        return (await pool.query(sql, params)).rows;
      },
      /** How many statements wait for a lock. Tests of simultaneous changes wait until there is one. */
      async countWaiting() {
        const waiting = `select from pg_stat_activity
          where datname = current_database() and wait_event_type = 'Lock'`;
        return (await pool.query(waiting)).rowCount;
      },
      /** These change the hosts' connection to the database: see `startRelay`. */
      delay: relay.delay,
      throttle: relay.throttle,
      carried: relay.carried,
      pause: relay.pause,
      cut: relay.cut,
      breakAt: relay.breakAt,
      resume: relay.resume,
    },
    control: {
      url: control.url,
      requests,
      /** Replaces the service's answer to a call. Null brings back its own. */
      answer(name: string, reply: Answerer | null) {
        if (reply) answers.set(name, reply);
        else answers.delete(name);
      },
      /** With the rights that this user's computer has. */
      async databaseUrlOf(email: string) {
        const ask = async (name: string, body: object, token = '') => {
          const headers = { 'X-Session-Token': token };
          const request = { method: 'POST', headers, body: JSON.stringify(body) };
          return (await fetch(`${control.url}/api/public/${name}`, request)).json();
        };
        const { token, user } = await ask('app-signin', { email, password: PASSWORD });
        const installation = { tenantId: user.tenantId, machineFingerprint: 'test' };
        return (await ask('db-credentials', installation, token)).url as string;
      },
    },
    ...standIns.services,
    /** Turns on the centre's mail and WhatsApp, with the addresses of `mail` and `whatsApp`. */
    pointAtStandIns: (tenantId = ALPHA) => standIns.pointCentre(db, tenantId),
    make: { ...make, ...createEarlierRows(db, make, now) },

    async startHost({ env = {} }: { env?: Environment } = {}) {
      const userData = await mkdtemp(join(folder, 'host-'));
      const host = await startHost(userData, {
        CONTROL_SERVICE_URL: control.url,
        ...standIns.settings,
        ...(timeZone && { TZ: timeZone }),
        TEST_CLOCK_OFFSET: String(clockOffset),
        // Empty, so that the developer's own settings file isn't used.
        DATABASE_URL: '',
        ...env,
      });
      hosts.push(host);
      return host;
    },

    /** Sets the clock of all hosts and pages, but not of the database. Null: the real time. */
    async setClock(instant: Date | string | null) {
      clockOffset = instant === null ? 0 : new Date(instant).getTime() - Date.now();
      clocksSet = Promise.all(hosts.map(host => host.setClockOffset(clockOffset)));
      await clocksSet;
      for (const context of await openContexts()) await context.clock.setSystemTime(now());
    },

    async openWindow(
      host: Pick<Host, 'origin' | 'pageUrl'>,
      { firstRun = false, path = '/', ...choices }: WindowOptions = {},
    ) {
      const browser = await openBrowser();
      const localStorage = Object.entries(storedChoices(choices)).map(([name, value]) => ({ name, value }));
      const context = await browser.newContext({
        viewport: { width: 1400, height: 900 },
        reducedMotion: 'reduce',
        timezoneId: timeZone,
        storageState: firstRun
          ? undefined
          : { cookies: [], origins: [{ origin: host.origin, localStorage }] },
      });
      if (clockOffset) await context.clock.setSystemTime(now());
      const page = await context.newPage();
      await withoutBlur(page);
      page.setDefaultTimeout(PATIENCE_MS);
      noteErrors(page);
      await page.goto(`${host.pageUrl}#${path}`);
      return page;
    },

    stop,
  };
}

/** The page's local storage after the first run. */
export const storedChoices = ({ language = 'ar', theme = 'light' }: WindowOptions) => ({
  morvelo_setup_complete: '1',
  morvelo_lang: language,
  morvelo_theme: theme,
});

function noteErrors(page: Page) {
  page.on('pageerror', notePageError);
  page.on('console', message => {
    if (message.type() === 'error') note(`[page] ${message.text()}\n`);
  });
}
