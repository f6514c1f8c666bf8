import { getTableColumns, getTableName } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { type Client, escapeLiteral, escapeIdentifier as quoted } from 'pg';
import { asOneTransaction } from './connection.ts';
import { SHARED_LOGIN, TENANT_LOGIN_PREFIX, TENANT_ROLE } from './logins.ts';
import * as schema from './schema/index.ts';
import { closePublicSchema } from './shared-schema.ts';

/** The centre of the login that asks; as a subquery it is worked out once a statement, not once a row. */
const OWN_TENANT = `(select substr(current_user::text, ${TENANT_LOGIN_PREFIX.length + 1})::uuid)`;

const ALL = 'select, insert, update, delete';

/** What the application may do in each table; null where only the web applications work. */
const RIGHTS: Record<keyof typeof schema, string | null> = {
  teachers: ALL,
  subjects: ALL,
  subjectTeachers: ALL,
  semesters: ALL,
  grades: ALL,
  groups: ALL,
  students: ALL,
  subscriptions: ALL,
  teacherCommissionEntries: ALL,
  teacherCommissionAudit: ALL,
  activityLog: ALL,
  adminAuditLog: null,
  attendanceSessions: ALL,
  lessonScheduleOverrides: ALL,
  attendanceCheckins: ALL,
  meetingAttendanceEvents: null,
  meetingUrlHistory: ALL,
  lessonRemindersSent: ALL,
  user: 'select, update',
  session: null,
  account: null,
  verification: null,
  bookingRequests: ALL,
  bookings: null,
  bookingCodes: ALL,
  bookingOtps: ALL,
  branches: ALL,
  exams: ALL,
  examQuestions: ALL,
  questionBanks: ALL,
  bankQuestions: ALL,
  examAttempts: ALL,
  publicReviews: null,
  featureRequests: null,
  featureRequestVotes: null,
  feedbackOtps: null,
  meetingIntegrations: ALL,
  products: ALL,
  productSales: ALL,
  productStockMovements: ALL,
  membershipTiers: ALL,
  studentMemberships: ALL,
  membershipAudit: ALL,
  notifications: ALL,
  parentSessions: null,
  parentMagicLinks: null,
  permissions: 'select, insert',
  rolePermissions: ALL,
  userPermissions: ALL,
  pushSubscriptions: null,
  inboxNotifications: null,
  adminRoles: null,
  adminRolePermissions: null,
  adminUsers: null,
  adminInvites: null,
  adminSessions: null,
  adminBackupCodes: null,
  appPasswordResetTokens: null,
  centerSettings: ALL,
  formConfigs: ALL,
  supportTickets: null,
  supportTicketMessages: null,
  tenants: 'select, update',
  emailLog: 'select, insert',
  downloadEvents: null,
  tenantDbRoles: null,
};

export const tablesWithRights = Object.entries<PgTable>(schema).map(([name, table]) => ({
  table,
  rights: RIGHTS[name as keyof typeof schema],
}));

/**
 * The rows of a table that belong to the centre that asks, or nothing where all centres share them.
 * Questions and attempts follow their exam or bank, of which the login sees no other centre's.
 */
function ownRows(table: PgTable) {
  const columns = getTableColumns(table);
  if (table === schema.tenants) return `id = ${OWN_TENANT}`;
  if ('tenantId' in columns) return `tenant_id = ${OWN_TENANT}`;
  if ('examId' in columns) return 'exam_id in (select id from exams)';
  if ('bankId' in columns) return 'bank_id in (select id from question_banks)';
}

/** How the roles are made by which the application's logins have their rights. */
const ROLES = {
  [SHARED_LOGIN]: `create role ${SHARED_LOGIN} login bypassrls`,
  [TENANT_ROLE]: `create role ${TENANT_ROLE} nologin`,
};
type Role = keyof typeof ROLES;
const roles = Object.keys(ROLES) as Role[];

/** Gives the shared login and the centres' own ones their rights in a database that has its tables. */
export async function createRoles(connectionString: string) {
  await closePublicSchema(connectionString);
  await asOneTransaction(connectionString, async client => {
    const { absent } = await findMissingRights(client);
    for (const role of absent) {
      await client.query(ROLES[role]).catch(cause => {
        throw new Error(describeAbsent(absent), { cause });
      });
    }
    await client.query(tablesWithRights.flatMap(table => roles.flatMap(role => give(role, table))).join(';'));
  });
}

export const describeAbsent = (absent: Role[]) =>
  `The application's logins have their rights by roles that aren't there yet. As a superuser, run
${absent.map(role => `  ${ROLES[role]};`).join('\n')}
and then this again.`;

/** What the two roles lack in a database that others may work with already. */
export async function findMissingRights(client: Client) {
  const { rows } = await client.query<{ role: Role; reached: string[] }>(
    `select rolname as role, array(
       select relname::text from pg_class where relnamespace = current_schema()::regnamespace and relkind = 'r'
       and has_table_privilege(pg_roles.oid, pg_class.oid, '${ALL}')
     ) as reached
     from pg_roles where rolname = any ($1)`,
    [roles],
  );
  const present = new Map(rows.map(({ role, reached }) => [role, reached]));
  const { rows: confined } = await client.query<{ name: string }>(
    `select relname as name from pg_class where relnamespace = current_schema()::regnamespace and relrowsecurity`,
  );
  // Once centres have logins of their own, the maker may have shut the shared one out.
  const isShutOut = present.get(TENANT_ROLE)?.length && !present.get(SHARED_LOGIN)?.length;
  const wanted: Role[] = isShutOut ? [TENANT_ROLE] : roles;
  return {
    absent: wanted.filter(role => !present.has(role)),
    /** The role that confines centres is there, and had nothing in this database yet. */
    confines: present.get(TENANT_ROLE)?.length === 0,
    /** The statements that give each role its rights in a table, unless it has some. */
    inTable(name: string) {
      const table = tablesWithRights.find(({ table }) => getTableName(table) === name);
      const without = wanted.filter(role => present.get(role)?.includes(name) === false);
      const isConfined = confined.some(table => table.name === name);
      return table ? without.flatMap(role => give(role, table, isConfined)) : [];
    },
  };
}

function give(role: Role, { table, rights }: (typeof tablesWithRights)[number], isConfined = false) {
  if (!rights) return [];
  const name = quoted(getTableName(table));
  // Whoever deletes a key of an earlier version deletes it for every centre.
  const alsoDelete = role === SHARED_LOGIN && table === schema.permissions ? ', delete' : '';
  const condition = role === TENANT_ROLE && ownRows(table);
  // Other programs' logins would find a table empty that is confined only now. Where it was, they have their own rules.
  const audience = isConfined ? role : 'public';
  return [
    `grant ${rights}${alsoDelete} on ${name} to ${role}`,
    ...(condition
      ? [
          `alter table ${name} enable row level security`,
          `drop policy if exists all_rows on ${name}`,
          `drop policy if exists own_rows on ${name}`,
          `create policy all_rows on ${name} to ${audience} using (true)`,
          `create policy own_rows on ${name} as restrictive to ${role} using (${condition})`,
        ]
      : []),
  ];
}

/** Answers the connection string with which installations share the database. */
export function createSharedLogin(connectionString: string, password: string) {
  return createLogin(connectionString, SHARED_LOGIN, password);
}

/** Answers the connection string of a centre's own login. */
export function createTenantLogin(connectionString: string, tenantId: string, password: string) {
  const login = TENANT_LOGIN_PREFIX + tenantId.toLowerCase().replaceAll('-', '');
  return createLogin(connectionString, login, password, `in role ${TENANT_ROLE}`);
}

async function createLogin(connectionString: string, login: string, password: string, membership = '') {
  await asOneTransaction(connectionString, async client => {
    // Logins belong to the whole server: changes made through several databases at once take turns.
    await client.query('lock table pg_authid in share row exclusive mode');
    const { rowCount } = await client.query('select from pg_roles where rolname = $1', [login]);
    if (!rowCount) await client.query(`create role ${quoted(login)} login ${membership}`);
    await client.query(`alter role ${quoted(login)} password ${escapeLiteral(password)}`);
  });
  const url = new URL(connectionString);
  url.username = login;
  url.password = encodeURIComponent(password);
  return url.href;
}
