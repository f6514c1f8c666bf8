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

/** Gives the shared login and the centres' own ones their rights in a database that has its tables. */
export async function createRoles(connectionString: string) {
  await closePublicSchema(connectionString);
  await changeRoles(connectionString, async client => {
    await ensureRole(client, SHARED_LOGIN, 'login bypassrls');
    await ensureRole(client, TENANT_ROLE, 'nologin');
    await client.query(tablesWithRights.flatMap(confine).join(';'));
    await client.query(`grant delete on permissions to ${SHARED_LOGIN}`);
  });
}

function confine({ table, rights }: (typeof tablesWithRights)[number]) {
  if (!rights) return [];
  const name = quoted(getTableName(table));
  const condition = ownRows(table);
  return [
    `grant ${rights} on ${name} to ${SHARED_LOGIN}, ${TENANT_ROLE}`,
    ...(condition
      ? [
          `alter table ${name} enable row level security`,
          `drop policy if exists own_rows on ${name}`,
          `create policy own_rows on ${name} to ${TENANT_ROLE} using (${condition})`,
        ]
      : []),
  ];
}

/** What gives tables that came later their rights, once the logins are there. */
export async function rightsIn(client: Client, added: { name: string }[]) {
  const roles = [SHARED_LOGIN, TENANT_ROLE];
  const { rowCount } = await client.query('select from pg_roles where rolname = any ($1)', [roles]);
  if (rowCount !== roles.length) return [];
  const names = added.map(({ name }) => name);
  return tablesWithRights.filter(({ table }) => names.includes(getTableName(table))).flatMap(confine);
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
  await changeRoles(connectionString, async client => {
    await ensureRole(client, login, `login ${membership}`);
    await client.query(`alter role ${quoted(login)} password ${escapeLiteral(password)}`);
  });
  const url = new URL(connectionString);
  url.username = login;
  url.password = encodeURIComponent(password);
  return url.href;
}

async function ensureRole(client: Client, name: string, options: string) {
  const { rowCount } = await client.query('select from pg_roles where rolname = $1', [name]);
  if (!rowCount) await client.query(`create role ${quoted(name)} ${options}`);
}

/** Roles belong to the whole server: changes made through several databases at once take turns. */
const changeRoles = (connectionString: string, change: (client: Client) => Promise<void>) =>
  asOneTransaction(connectionString, async client => {
    await client.query('lock table pg_authid in share row exclusive mode');
    await change(client);
  });
