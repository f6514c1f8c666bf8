import { getTableColumns, getTableName } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { type Client, escapeLiteral, escapeIdentifier as quoted } from 'pg';
import { asOneTransaction } from './connection.ts';
import { SHARED_LOGIN, TENANT_LOGIN_PREFIX, TENANT_ROLE } from './logins.ts';
import * as schema from './schema/index.ts';
import { closePublicSchema } from './shared-schema.ts';

/** The centre of the current login. It is a subquery so that it runs once for a statement, not for each row. */
const OWN_TENANT = `(select substr(current_user::text, ${TENANT_LOGIN_PREFIX.length + 1})::uuid)`;

const ALL = 'select, insert, update, delete';

/** The application's rights in each table; null if only the web applications use it. */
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
 * The condition for a centre's rows in a table; undefined if all centres share the rows. Questions and attempts belong
 * to an exam or a bank, and the subqueries only find those of the centre.
 */
function ownRowsCondition(table: PgTable) {
  const columns = getTableColumns(table);
  if (table === schema.tenants) return `id = ${OWN_TENANT}`;
  if ('tenantId' in columns) return `tenant_id = ${OWN_TENANT}`;
  if ('examId' in columns) return 'exam_id in (select id from exams)';
  if ('bankId' in columns) return 'bank_id in (select id from question_banks)';
}

const ROLES = {
  [SHARED_LOGIN]: `create role ${SHARED_LOGIN} login bypassrls`,
  [TENANT_ROLE]: `create role ${TENANT_ROLE} nologin`,
};
type Role = keyof typeof ROLES;
const roles = Object.keys(ROLES) as Role[];

/** The tables must exist. */
export async function createRoles(connectionString: string) {
  await closePublicSchema(connectionString);
  await asOneTransaction(connectionString, async client => {
    const { absent } = await findMissingRights(client);
    for (const role of absent) {
      await client.query(ROLES[role]).catch(cause => {
        throw new Error(describeAbsent(absent), { cause });
      });
    }
    await client.query(
      tablesWithRights.flatMap(table => roles.flatMap(role => grantRights(role, table))).join(';'),
    );
  });
}

export const describeAbsent = (absent: Role[]) =>
  `The application's logins have their rights by roles that aren't there yet. As a superuser, run
${absent.map(role => `  ${ROLES[role]};`).join('\n')}
and then this again.`;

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
  // If centres have logins of their own, the shared one may have lost its rights on purpose.
  const isShutOut = present.get(TENANT_ROLE)?.length && !present.get(SHARED_LOGIN)?.length;
  const wanted: Role[] = isShutOut ? [TENANT_ROLE] : roles;
  return {
    absent: wanted.filter(role => !present.has(role)),
    /** The centres' logins have no rights in this database yet. Granting them turns row security on. */
    confines: present.get(TENANT_ROLE)?.length === 0,
    /** The statements for a table, only for roles that have no rights in it yet. */
    inTable(name: string) {
      const table = tablesWithRights.find(({ table }) => getTableName(table) === name);
      const without = wanted.filter(role => present.get(role)?.includes(name) === false);
      const isConfined = confined.some(table => table.name === name);
      return table ? without.flatMap(role => grantRights(role, table, isConfined)) : [];
    },
  };
}

function grantRights(role: Role, { table, rights }: (typeof tablesWithRights)[number], isConfined = false) {
  if (!rights) return [];
  const name = quoted(getTableName(table));
  // Only for the shared login, since a key is deleted for all centres.
  const alsoDelete = role === SHARED_LOGIN && table === schema.permissions ? ', delete' : '';
  const condition = role === TENANT_ROLE && ownRowsCondition(table);
  // Row security hides all rows from logins without a policy, so other programs need one. If the table had row security
  // before, they have theirs.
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

/** Returns the connection string for all installations. */
export function createSharedLogin(connectionString: string, password: string) {
  return createLogin(connectionString, SHARED_LOGIN, password);
}

/** Returns the connection string for the centre's installations. */
export function createTenantLogin(connectionString: string, tenantId: string, password: string) {
  const login = TENANT_LOGIN_PREFIX + tenantId.toLowerCase().replaceAll('-', '');
  return createLogin(connectionString, login, password, `in role ${TENANT_ROLE}`);
}

async function createLogin(connectionString: string, login: string, password: string, membership = '') {
  await asOneTransaction(connectionString, async client => {
    // Logins belong to the whole server. Without the lock, two changes at once fail, even in different databases.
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
