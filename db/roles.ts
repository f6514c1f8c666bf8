import { getTableColumns, getTableName } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { type Client, escapeLiteral, escapeIdentifier as quoted } from 'pg';
import { asOneTransaction } from './connection.ts';
import * as schema from './schema/index.ts';

/** The login that all installations share: it reaches the rows of every centre. */
const SHARED_LOGIN = 'morvelo_app';

/** What the centres' own logins have in common: each reaches the rows of its centre only. */
const TENANT_ROLE = 'morvelo_tenant';

const TENANT_LOGIN_PREFIX = 'morvelo_t_';

/** The centre of the login that asks; as a subquery it is worked out once a statement, not once a row. */
const OWN_TENANT = `(select substr(current_user, ${TENANT_LOGIN_PREFIX.length + 1})::uuid)`;

const { tenants, emailLog, user, permissions } = schema;

/** What the application works on. The other tables belong to the web applications and stay out of reach. */
const PRIVILEGES = new Map<PgTable, string>([
  [tenants, 'select, update'],
  [emailLog, 'select, insert'],
  [user, 'select, update'],
  [permissions, 'select, insert'],
  ...[
    schema.rolePermissions,
    schema.userPermissions,
    schema.teachers,
    schema.subjects,
    schema.subjectTeachers,
    schema.semesters,
    schema.grades,
    schema.groups,
    schema.students,
    schema.subscriptions,
    schema.teacherCommissionEntries,
    schema.teacherCommissionAudit,
    schema.bookingRequests,
    schema.bookingCodes,
    schema.bookingOtps,
    schema.attendanceSessions,
    schema.attendanceCheckins,
    schema.lessonScheduleOverrides,
    schema.lessonRemindersSent,
    schema.meetingUrlHistory,
    schema.centerSettings,
    schema.formConfigs,
    schema.activityLog,
    schema.notifications,
    schema.meetingIntegrations,
    schema.exams,
    schema.examQuestions,
    schema.examAttempts,
    schema.questionBanks,
    schema.bankQuestions,
    schema.products,
    schema.productSales,
    schema.productStockMovements,
    schema.branches,
    schema.membershipTiers,
    schema.studentMemberships,
    schema.membershipAudit,
  ].map((table): [PgTable, string] => [table, 'select, insert, update, delete']),
]);

/**
 * The rows of a table that belong to the centre that asks, or nothing where all centres share them.
 * Questions and attempts follow their exam or bank, of which the login sees no other centre's.
 */
function ownRows(table: PgTable) {
  const columns = getTableColumns(table);
  if (table === tenants) return `id = ${OWN_TENANT}`;
  if ('tenantId' in columns) return `tenant_id = ${OWN_TENANT}`;
  if ('examId' in columns) return 'exam_id in (select id from exams)';
  if ('bankId' in columns) return 'bank_id in (select id from question_banks)';
}

/** Gives the shared login and the centres' own ones their rights in a database that has its tables. */
export function createRoles(connectionString: string) {
  return changeRoles(connectionString, async client => {
    await ensureRole(client, SHARED_LOGIN, 'login bypassrls');
    await ensureRole(client, TENANT_ROLE, 'nologin');
    await client.query([...PRIVILEGES].flatMap(([table, rights]) => confine(table, rights)).join(';'));
    await client.query(`grant delete on permissions to ${SHARED_LOGIN}`);
  });
}

function confine(table: PgTable, rights: string) {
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
