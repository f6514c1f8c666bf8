/*
 * Checks how the schema is created, compared with a database and added to an older one, and then
 * what its constraints and foreign keys do. All tests share one filled database and run in order.
 * Those that damage the structure repair it before they end, since later ones expect it whole. The
 * last one deletes the centres and so has to stay last.
 */
import { eq, sql } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startDatabase, type TestDatabase } from '../tests/support/database.ts';
import { fillTables, type Row } from '../tests/support/fill.ts';
import { schema } from './client.ts';
import { findMissingColumns } from './columns.ts';
import { openPool } from './connection.ts';
import { addMissingTables, buildMissingIndexes, compareWithSchema, createSchema } from './create.ts';
import { Handle } from './handle.ts';
import { createTenantLogin } from './roles.ts';

let database: TestDatabase;
beforeAll(async () => {
  database = await startDatabase();
  await fillTables(database.db);
});
afterAll(() => database.stop());

test('creating the schema a second time changes nothing', async () => {
  // `xmin` is the transaction that wrote a catalogue row. It changes even if a table is altered to
  // what it already was, and an object that is dropped and created again gets a new `oid`.
  const catalogue = async () =>
    (await database.db.execute('select oid, xmin from pg_class order by oid')).rows;
  const before = await catalogue();
  expect(await createSchema(database.url)).toBe(false);
  expect(await catalogue()).toEqual(before);
});

test('how a database differs from the schema is told in definitions that could be run', async () => {
  expect(await compareWithSchema(database.url)).toEqual({ missing: [], unknown: [] });
  await database.db.execute(sql`drop index idx_groups_branch`);
  // A rename can't be recognized as such: the old name counts as missing and the new one as
  // unknown.
  await database.db.execute(sql`alter table groups rename column capacity to seats`);
  const index = 'CREATE INDEX idx_groups_branch ON groups USING btree (branch_id)';
  expect(await compareWithSchema(database.url)).toEqual({
    missing: [
      { table: 'groups', definition: index },
      { table: 'groups', definition: 'capacity integer not null default 0' },
    ],
    unknown: [{ table: 'groups', definition: 'seats integer not null default 0' }],
  });
  // The very text that the comparison told is run here, which proves that it is a valid statement.
  await database.db.execute(sql.raw(index));
  await database.db.execute(sql`alter table groups rename column seats to capacity`);
  expect(await compareWithSchema(database.url)).toEqual({ missing: [], unknown: [] });
});

test('an older database gets the indexes that it lacks, also after a build that was broken off', async () => {
  const { db, url } = database;
  await db.execute(sql`drop index idx_groups_branch, uniq_branches_tenant_default, idx_user_tenant`);
  await db.execute(sql`create index idx_groups_branch on groups (branch_id)`);
  // PostgreSQL leaves such an index behind when a concurrent build is broken off. It holds the
  // name but serves no query, so looking for the name alone would not be enough.
  await db.execute(
    sql`update pg_index set indisvalid = false where indexrelid = 'idx_groups_branch'::regclass`,
  );
  const [branch] = await db.update(schema.branches).set({ isDefault: true }).returning();
  // A second default branch for the same centre can only be stored while the unique index is gone.
  // It will make the build of that index fail.
  const [second] = await db
    .insert(schema.branches)
    .values({ ...branch, id: undefined, name: 'second' } as typeof schema.branches.$inferInsert)
    .returning();

  const runAdvice = async (told: string[]) => {
    for (const text of told.filter(text => text.startsWith('drop'))) await db.execute(sql.raw(text));
  };
  const before: string[] = [];
  await buildMissingIndexes(url, text => before.push(text));
  await runAdvice(before);
  const told: string[] = [];
  await buildMissingIndexes(url, text => told.push(text));
  expect(told.join()).toContain(`Key (tenant_id)=(${branch?.tenantId}) is duplicated`);
  // `toMatchObject` also compares the length of arrays, so the other two indexes must be there by
  // now: one duplicate doesn't keep the rest from being built.
  expect((await compareWithSchema(url)).missing).toMatchObject([{ table: 'branches' }]);

  await db.delete(schema.branches).where(eq(schema.branches.id, second?.id ?? ''));
  await runAdvice(told);
  await buildMissingIndexes(url, () => {});
  expect(await compareWithSchema(url)).toEqual({ missing: [], unknown: [] });
});

test('columns that a newer version would miss are told', async () => {
  // Only what the database lacks is told: `groups` has no `colour`, and `rooms` doesn't exist at
  // all, so even its `id` is missing.
  const columns = { groups: ['id', 'colour'], user: ['id'], rooms: ['id'] };
  expect(await findMissingColumns(database.db, columns)).toEqual(['groups.colour', 'rooms.id']);
});

test('an older database gets the tables and columns that it lacks, with their rights', async () => {
  const { db, url } = database;
  await db.execute(sql`drop table lesson_reminders_sent`);
  await db.execute(sql`alter table groups drop column teacher_id, drop column capacity, drop column name`);
  await db.transaction(async busy => {
    await busy.update(schema.tenants).set({ name: 'busy' }); // delays the new table, which refers to this one
    const told: string[] = [];
    // A foreign key needs a lock on `tenants` that conflicts with the uncommitted update. The call
    // uses a connection of its own and is awaited inside the transaction, so it has to give up by
    // itself: if it waited for the lock, neither side could go on.
    expect(await addMissingTables(url, text => told.push(text))).toBe(false);
    expect(told.join()).toContain('run this again');
  });
  expect(await addMissingTables(url, () => {})).toBe(true);
  // Dropping a column also drops the indexes on it, so these have to be built again after the
  // columns are back.
  await buildMissingIndexes(url, () => {});
  const { missing, unknown } = await compareWithSchema(url);
  expect(unknown).toEqual([]);
  // A required column isn't added: nothing says which value existing rows should get.
  expect(missing).toEqual([{ table: 'groups', definition: 'name text not null' }]);

  const pool = openPool(await createTenantLogin(url, crypto.randomUUID(), 'a password'));
  // The new table is empty, so zero shows only that the login may read it; without the grant this
  // would throw. Whether rows are confined is therefore asked of the catalogue below.
  expect(await new Handle(pool).$count(schema.lessonRemindersSent)).toBe(0);
  await pool.end();
  const { rows } = await db.execute(
    sql`select relrowsecurity as "isConfined" from pg_class where relname = 'lesson_reminders_sent'`,
  );
  expect(rows).toEqual([{ isConfined: true }]);
  // The default fills the existing rows, without which a required column can't be added. It is
  // dropped again because the schema has none.
  await db.execute(sql`alter table groups add column name text not null default ''`);
  await db.execute(sql`alter table groups alter column name drop default`);
});

test('deleting a row finds the rows that refer to it by an index', async () => {
  const neverDeletedHere = ['tenants', 'permissions', 'membership_tiers', 'admin_roles', '"user"'];
  // Lists foreign keys whose first column doesn't lead any index. Partial indexes don't count,
  // since they leave out rows. `conkey` counts from 1 but `indkey` from 0, so both expressions
  // mean the first column.
  const { rows } = await database.db.execute(sql`
    select conrelid::regclass::text as "table", attname as "column" from pg_constraint
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and confrelid <> all (${sql.param(neverDeletedHere)}::regclass[])
    and not exists (
      select from pg_index where indrelid = conrelid and indkey[0] = conkey[1] and indpred is null
    )`);
  expect(rows).toEqual([]);
});

const { branches, lessonScheduleOverrides, membershipTiers, studentMemberships, students, subscriptions } =
  schema;

// Each case stores values in the existing row, then inserts two copies of it: one with the
// `refused` values and one with the `accepted` ones. A copy must break only the index under test.
// So 'GOLD' comes with rank 8, as rank 7 could collide with 'Gold' in the index on ranks, and
// shows that case is ignored.
test.each<[constraint: string, PgTable, stored: Row, refused: Row, accepted: Row]>([
  [
    'uniq_active_subscription_per_student_group',
    subscriptions,
    { status: 'active' },
    {},
    { status: 'cancelled' },
  ],
  [
    'uniq_subscriptions_attendance_code_per_tenant',
    subscriptions,
    { status: 'cancelled', attendanceCode: 'AB2CD3' },
    {},
    { attendanceCode: 'AB2CD4' },
  ],
  ['uniq_student_memberships_active', studentMemberships, { status: 'active' }, {}, { status: 'expired' }],
  ['uniq_membership_tiers_rank', membershipTiers, { rank: 7 }, { name: 'other' }, { archived: true }],
  [
    'uniq_membership_tiers_name',
    membershipTiers,
    { name: 'Gold' },
    { name: 'GOLD', rank: 8 },
    { archived: true },
  ],
  ['uniq_branches_tenant_default', branches, { isDefault: true }, {}, { isDefault: false }],
  [
    'uniq_lesson_overrides_active_slot',
    lessonScheduleOverrides,
    { supersedesId: null },
    {},
    { supersedesId: crypto.randomUUID() },
  ],
  [
    'uniq_students_identity_per_tenant',
    students,
    { fullName: 'Mona', phone: null },
    { fullName: 'MONA' },
    { phone: '010' },
  ],
])('%s', async (constraint, table, stored, refused, accepted) => {
  const attempt = database.db.transaction(async db => {
    const [{ id, ...row } = {}] = await db.update(table).set(stored).returning();
    // The nested transaction is a savepoint. Without it, the refused insert would abort the whole
    // transaction, and the accepted one after it would fail too.
    const second = db.transaction(savepoint => savepoint.insert(table).values({ ...row, ...refused }));
    await expect(second).rejects.toMatchObject({ code: '23505', constraint });
    await db.insert(table).values({ ...row, ...accepted });
    // This throws, which undoes the stored values for the next case. If an expectation above
    // fails, its own message arrives instead of 'Rollback', and the test fails as it should.
    db.rollback();
  });
  await expect(attempt).rejects.toThrow('Rollback');
});

test('a centre stays while it has support tickets, then takes its rows with it', async () => {
  const { db } = database;
  await expect(db.delete(schema.tenants)).rejects.toMatchObject({ code: '23503', table: 'support_tickets' });
  await db.delete(schema.supportTickets);
  await db.delete(schema.tenants);

  const left = new Set<PgTable>();
  for (const table of Object.values(schema)) if (await db.$count(table)) left.add(table);
  const outliveIt = [
    schema.emailLog,
    schema.publicReviews,
    schema.featureRequests,
    schema.featureRequestVotes,
  ];
  const nobodysOwn = [
    schema.permissions,
    schema.verification,
    schema.downloadEvents,
    schema.adminAuditLog,
    schema.parentSessions,
    schema.parentMagicLinks,
    schema.feedbackOtps,
    schema.adminRoles,
    schema.adminRolePermissions,
    schema.adminUsers,
    schema.adminInvites,
    schema.adminSessions,
    schema.adminBackupCodes,
    schema.appPasswordResetTokens,
  ];
  // Compared in both directions: a table that unexpectedly keeps rows fails the test, and so does
  // a listed one that is empty. A new table whose rows stay has to be entered in one of the two
  // lists.
  expect(left).toEqual(new Set([...outliveIt, ...nobodysOwn]));
});
