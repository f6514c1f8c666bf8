/*
 * Runs a local web service whose calls are looked up by name in two tables, one for accounts and
 * one for centres. Each request passes `intercept`, then the checks in `call`, and then the
 * function that performs it. Functions report an expected failure by throwing a `Refusal`, which
 * `answer` turns into a reply. Sessions and users live in the database; other tokens and keys are
 * derived from one secret, so they needn't be stored.
 */
import { createHmac, randomBytes, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import { and, count, desc, eq, gt, gte, lt, sql } from 'drizzle-orm';
import { createTransport } from 'nodemailer';
import { type Database, schema } from '../../db/client.ts';
import { openPool } from '../../db/connection.ts';
import { Handle } from '../../db/handle.ts';
import { createSharedLogin, createTenantLogin } from '../../db/roles.ts';
import type { User } from '../../db/schema/auth.ts';
import { changePassword, createAccount, isPasswordOf } from './accounts.ts';
import { type Body, type Calls, Refusal } from './calls.ts';
import { type Reply, serveJson } from './listen.ts';
import type { Storage } from './storage.ts';
import { ticketCalls } from './tickets.ts';

const { attendanceSessions, inboxNotifications, session, tenants, user } = schema;

/**
 * Counted from the sign-in; using a session doesn't extend it.
 */
const SESSION_DAYS = 30;

/** These need no session: each checks something else. */
const OPEN_CALLS = ['app-create-first-admin', 'attendance-session-code'];

interface ControlOptions {
  /** With the rights of the database's owner. */
  databaseUrl: string;
  /** The port for installations, if they use another one. */
  databasePort?: number;
  /** Each centre gets its own database login, instead of a shared one. */
  ownLogins?: boolean;
  storage: Storage;
  /**
   * Where the mail for forgotten passwords is sent.
   */
  mailUrl: string;
  /** Keys and tokens are derived from it, so that they stay the same between runs. */
  secret: string;
  /** The service's clock; without it, this machine's. */
  now?(): Promise<Date>;
  /** Gets every request first. If it returns a reply, the service doesn't answer itself. */
  intercept?(name: string, body: Body): Promise<Reply | undefined>;
}

/** Stands in for the maker's web service: accounts, sessions, credentials, uploads, notifications and tickets. */
export async function startControlService(options: ControlOptions) {
  const pool = openPool(options.databaseUrl);
  const db = new Handle(pool);
  const accounts = accountCalls(db, options);
  // Kept apart from `accounts`, because `call` demands a centre and an installation for these
  // names only.
  const installations = { ...installationCalls(db, options), ...ticketCalls(db) };

  async function answer(request: IncomingMessage): Promise<Reply> {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost');
    const name = pathname.replace('/api/public/', '');
    // A GET request carries its fields in the address, any other as JSON.
    const body = (request.method === 'GET' ? Object.fromEntries(searchParams) : await json(request)) as Body;
    // Before the name is looked up, so it can also answer calls that the service doesn't have.
    const intercepted = await options.intercept?.(name, body);
    if (intercepted) return intercepted;
    try {
      return { body: await call(name, body, String(request.headers['x-session-token'] ?? '')) };
    } catch (error) {
      // A refusal is a normal answer and isn't logged. Any other error is, and reaches the client
      // as a 500 with its text.
      if (!(error instanceof Refusal)) console.error('[control]', name, error);
      const { status, code, message } =
        error instanceof Refusal ? error : new Refusal(500, 'INTERNAL_ERROR', String(error));
      return { status, body: { error: { code, message } } };
    }
  }

  // The checks go from the general to the particular: an unknown name gives 404, a missing
  // installation 401, and a missing session 401 with another code.
  async function call(name: string, body: Body, token: string) {
    const { tenantId, machineFingerprint } = body;
    const perform = accounts[name] ?? installations[name];
    if (!perform) throw new Refusal(404, 'NOT_FOUND', `No such call: ${name}`);
    // The centre's id is needed in any case, the fingerprint for every installation call but this
    // one.
    const isKnown = tenantId && (machineFingerprint || name === 'attendance-session-code');
    if (installations[name] && !isKnown)
      throw new Refusal(401, 'UNKNOWN_INSTALLATION', 'The request names no installation');
    // This applies to account calls too if they name a centre: `app-forgot-password` needs a
    // session with a `tenantId` and none without.
    if (tenantId && !OPEN_CALLS.includes(name) && !(await mayAskFor(tenantId, name, token)))
      throw new Refusal(401, 'SESSION_EXPIRED', 'The session has ended');
    return perform(body);
  }

  /** A centre without users gets its database login without a session, to create its first administrator. */
  async function mayAskFor(tenantId: string, name: string, token: string) {
    const found = await findSession(db, token);
    // A valid session isn't enough: the user must be active and belong to the very centre that the
    // request names.
    if (found?.user.isActive && found.user.tenantId === tenantId) return true;
    return name === 'db-credentials' && !(await db.$count(user, eq(user.tenantId, tenantId)));
  }

  // The clock is read for each reply, refusals included. Without `now`, the date stays undefined.
  const { url, stop } = await serveJson(async request => ({
    ...(await answer(request)),
    date: await options.now?.(),
  }));
  return {
    url,
    // The server stops before the connections that its calls use are closed.
    async stop() {
      stop();
      await pool.end();
    },
  };
}

/** Each of these calls identifies the user by itself, with a password or a session's token. */
function accountCalls(db: Database, { mailUrl }: ControlOptions): Calls {
  const mailer = createTransport(mailUrl);

  return {
    async 'app-signin'({ email = '', password = '' }) {
      const found = await findUser(db, email);
      // An unknown address and a wrong password get the same reply, so it doesn't tell which
      // addresses have accounts.
      if (!found || !(await isPasswordOf(db, found.id, password))) {
        throw new Refusal(401, 'INVALID_EMAIL_OR_PASSWORD', 'Invalid email or password');
      }
      return { token: await openSession(db, found), user: describe(found) };
    },

    async 'app-session'({ token = '' }) {
      const found = await findSession(db, token);
      // An ended or unknown session is an ordinary answer here, not a refusal.
      if (!found) return { user: null, session: null };
      const { id, expiresAt, createdAt } = found.session;
      return { user: describe(found.user), session: { id, expiresAt, createdAt } };
    },

    async 'app-signout'({ token = '' }) {
      await db.delete(session).where(eq(session.token, token));
      return {};
    },

    // The session is found by the token in the body, not by the header.
    async 'app-change-password'({ token = '', currentPassword = '', newPassword = '' }) {
      const found = await findSession(db, token);
      if (!found) throw new Refusal(401, 'SESSION_EXPIRED', 'The session has ended');
      if (!(await isPasswordOf(db, found.user.id, currentPassword))) {
        throw new Refusal(400, 'INVALID_PASSWORD', 'The current password is wrong');
      }
      await changePassword(db, found.user.id, newPassword);
      return {};
    },

    async 'app-forgot-password'({ email = '', locale, tenantId }) {
      const found = await findUser(db, email);
      if (found) {
        await mailer.sendMail({
          from: 'Morvelo Pro <accounts@morvelo.example>',
          to: found.email,
          subject: locale === 'ar' ? 'تعيين كلمة المرور' : 'Set your password',
          text: `https://app.morvelo.example/reset-password?token=${randomBytes(24).toString('base64url')}`,
        });
      }
      // Only a centre that invites its teacher is told whether the address has an account.
      if (!tenantId) return {};
      return found ? { mailed: true } : { mailed: false, reason: 'no_account' };
    },
  };
}

/** These calls are made for a centre. */
function installationCalls(db: Database, options: ControlOptions): Calls {
  const { databaseUrl, databasePort, ownLogins, storage, secret, now = async () => new Date() } = options;
  // The same parts always give the same value for one secret. The first part names the purpose, so
  // that a door token, a code and a login for the same centre differ.
  const derive = (...parts: string[]) => createHmac('sha256', secret).update(parts.join(':')).digest('hex');

  return {
    async 'app-create-first-admin'({ tenantId = '', email = '', password = '', name }) {
      return db.transaction(async db => {
        // Locks the centre's row. Of two requests at once, the second waits here, then counts the
        // first one's user and is refused.
        const [tenant] = await db.select().from(tenants).where(eq(tenants.id, tenantId)).for('update');
        if (!tenant) throw new Refusal(404, 'TENANT_NOT_FOUND', 'There is no such centre');
        const [users] = await db.select({ count: count() }).from(user).where(eq(user.tenantId, tenantId));
        if (users?.count) throw new Refusal(409, 'TENANT_HAS_USERS', 'The centre has users already');
        // Uses the transaction's `db`, so the user is undone if opening the session fails.
        const owner = await register(db, { tenantId, email, password, name, role: 'super_admin' });
        return { token: await openSession(db, owner), user: describe(owner), autoSignedIn: true };
      });
    },

    async 'app-create-user'({ tenantId = '', email = '', password = '', name }) {
      // The account starts inactive, so `mayAskFor` refuses it for the centre's calls until
      // someone enables it.
      await register(db, { tenantId, email, password, name, role: 'staff', isActive: false });
      return {};
    },

    async 'notifications-unread'({ tenantId = '', userId = '', sinceMs = '0' }) {
      // The database's clock, in whole milliseconds, sets the end of the window and is returned as
      // the start of the next one.
      const { rows } = await db.execute(sql`select floor(extract(epoch from now()) * 1000)::float8 as now`);
      const serverTimeMs = rows[0]?.now as number;
      const { title, body, i18nKey, i18nParams, link, createdAt } = inboxNotifications;
      // The window includes its start but not its end. Reads at 1000 and 1500 give the entries
      // before 1000 and those from 1000 to 1499, so an entry on the border comes once.
      const found = await db
        .select({ title, body, i18nKey, i18nParams, link })
        .from(inboxNotifications)
        .where(
          and(
            eq(inboxNotifications.tenantId, tenantId),
            eq(inboxNotifications.recipientKind, 'staff'),
            eq(inboxNotifications.recipientId, userId),
            gte(createdAt, new Date(Number(sinceMs))),
            lt(createdAt, new Date(serverTimeMs)),
          ),
        )
        .orderBy(desc(createdAt));
      return { rows: found, serverTimeMs };
    },

    async 'attendance-door-token'({ tenantId = '', sessionId = '' }) {
      return { token: derive('door', tenantId, sessionId) };
    },

    async 'attendance-session-code'({ tenantId = '', sessionId = '', t }) {
      // The centre is part of the condition, so another centre's session counts as not found.
      const ours = and(eq(attendanceSessions.id, sessionId), eq(attendanceSessions.tenantId, tenantId));
      const [found] = await db.select().from(attendanceSessions).where(ours);
      if (!found) throw new Refusal(404, 'SESSION_NOT_FOUND', 'There is no such session');
      // The expected token is derived again, with the same parts as in `attendance-door-token`.
      if (t && t !== derive('door', tenantId, sessionId)) {
        throw new Refusal(403, 'INVALID_TOKEN', 'The door token is wrong');
      }
      const { rotationSeconds } = found;
      // The number of whole periods since 1970. With 30 seconds each, second 100 is in turn 3,
      // whose code ends at second 120.
      const turn = Math.floor(+(await now()) / 1000 / rotationSeconds);
      // The first eight hex digits become a number, of which the last six decimal digits are kept:
      // 0000002a gives 42 and so "000042". Everyone who asks in the same turn gets the same code.
      return {
        publicCode: String(
          Number.parseInt(derive('code', sessionId, String(turn)).slice(0, 8), 16) % 1_000_000,
        ).padStart(6, '0'),
        codeExpiresAt: new Date((turn + 1) * rotationSeconds * 1000),
        rotationSeconds,
      };
    },

    async 'db-credentials'({ tenantId = '' }) {
      // The login's password is derived, so asking again leads to the same one. Own logins depend
      // on the centre, the shared one doesn't.
      const login = ownLogins
        ? await createTenantLogin(databaseUrl, tenantId, derive('login', tenantId))
        : await createSharedLogin(databaseUrl, derive('login'));
      const url = new URL(login);
      // Changes only the port; the rest of the login's address stays.
      if (databasePort) url.port = String(databasePort);
      return { url: url.href };
    },

    async 'integration-key'() {
      // No centre is among the parts, so all centres get the same key.
      return { key: derive('integration') };
    },

    async 'storage-presign'({ tenantId = '', key = '', contentType = '' }) {
      // Must come before signing, since the signed address alone then allows the upload.
      checkKey(tenantId, key);
      return { url: storage.presign(key, contentType) };
    },

    async 'storage-delete'({ tenantId = '', key = '' }) {
      checkKey(tenantId, key);
      await storage.remove(key);
      return {};
    },
  };
}

function checkKey(tenantId: string, key: string) {
  // The slash after the id matters: without it, centre `a1` could reach the folder of `a12`. Only
  // a whole segment `..` is refused, so a name such as `a..b.png` is fine.
  if (key.startsWith(`tenants/${tenantId}/`) && !key.split('/').includes('..')) return;
  throw new Refusal(403, 'KEY_NOT_ALLOWED', "The key is outside the centre's folder");
}

type NewAccount = Omit<Parameters<typeof createAccount>[1], 'name'> & { name?: string };

async function register(db: Database, { email, ...values }: NewAccount) {
  try {
    // Normalized in the same way as in `findUser`; otherwise an account stored with capitals would
    // never be found.
    return await createAccount(db, { ...values, email: email.trim().toLowerCase() });
  } catch (error) {
    // PostgreSQL's code for a violated unique constraint. Leaving this to the database also covers
    // two registrations at the same moment.
    const taken = (error as { code?: string }).code === '23505';
    throw taken ? new Refusal(409, 'USER_EXISTS', 'There is an account with this address') : error;
  }
}

async function findUser(db: Database, email: string) {
  const [found] = await db.select().from(user).where(eq(user.email, email.trim().toLowerCase()));
  return found;
}

async function openSession(db: Database, { id: userId }: User) {
  // 32 random bytes, which make 43 characters that need no escaping in an address.
  const token = randomBytes(32).toString('base64url');
  const expiresAt = new Date(Date.now() + SESSION_DAYS * 86_400_000);
  await db.insert(session).values({ id: randomUUID(), token, userId, expiresAt });
  return token;
}

/**
 * Gives the session together with its user, or undefined if the token is unknown or has expired.
 * Expired rows stay in the table.
 */
async function findSession(db: Database, token: string) {
  const [found] = await db
    .select()
    .from(session)
    .innerJoin(user, eq(user.id, session.userId))
    .where(and(eq(session.token, token), gt(session.expiresAt, new Date())));
  return found;
}

/**
 * Names each field that clients may see, so a column added to the user table isn't sent by itself.
 */
const describe = ({ id, email, name, role, tenantId, isActive, createdAt }: User) => ({
  id,
  email,
  name,
  role,
  tenantId,
  isActive,
  createdAt,
});
