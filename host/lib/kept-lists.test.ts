/*
 * Checks that the lists the host keeps between calls equal what the database holds, and that a
 * small change takes little traffic to pick up. The setup fills four tables with 3000 rows each.
 * The tests read a list, change something by SQL, read again, and compare the answer with a load
 * by a session that has nothing kept and with the ids in SQL's own order. Changes stay in the
 * database, so later cases build on earlier ones.
 */
import { beforeAll, expect, test } from 'vitest';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';

const { ground, host, api, make, query, hostOf } = await startCentre();

/**
 * Far above the 500 rows from which a list is kept. Half of it, as for the sessions that aren't
 * archived, still is.
 */
const LONG = 3000;
let colleague: typeof host;
beforeAll(async () => {
  const group = await make.group();
  colleague = await hostOf('owner@alpha.test');
  // Some rows have the same instant.
  const times = `now() - interval '1 day' + n % 700 * interval '7 milliseconds' from generate_series(1, ${LONG}) n`;
  // The 3000 rows share 700 instants: S1, S701, S1401, S2101 and S2801 have the same one, so the
  // tie rule has to order them.
  await query(`insert into students (tenant_id, full_name, created_at) select $1, 'S' || n, ${times}`, [
    ALPHA,
  ]);
  // The even `n` are archived. Those 198 apart share `archived_at`, and `started_at` decides
  // between them.
  await query(
    `insert into attendance_sessions (tenant_id, group_id, archived_at, started_at)
     select $1, $2, case when n % 2 = 0 then now() + n % 99 * interval '3 milliseconds' end, ${times}`,
    [ALPHA, group.id],
  );
  await query(
    `insert into booking_requests (tenant_id, requested_group_id, subject_id, student_name, parent_phone, status, created_at)
     select $1, $2, $3, 'R' || n, '010', case when n % 2 = 0 then 'approved' else 'pending' end, ${times}`,
    [ALPHA, group.id, group.subjectId],
  );
  await query(
    `insert into booking_codes (tenant_id, group_id, code, created_at) select $1, $2, 'C' || n, ${times}`,
    [ALPHA, group.id],
  );
});

const lists = {
  students: ({ students }) => students.list(),
  sessions: ({ attendance }) => attendance.listSessions(),
  'archived sessions': ({ attendance }) => attendance.listArchivedSessions(),
  requests: ({ bookingRequests }) => bookingRequests.list(),
  'pending requests': ({ bookingRequests }) => bookingRequests.list({ pending: true }),
  codes: ({ bookingCodes }) => bookingCodes.list(),
} satisfies Record<string, (of: typeof api) => Promise<{ id: string }[]>>;
/**
 * `satisfies` keeps the literal keys, so a list added above must get an order in `ORDERS` too.
 */
type Name = keyof typeof lists;

async function measure(name: Name) {
  const before = ground.database.carried();
  const rows = await lists[name](api);
  return { rows, bytes: ground.database.carried() - before };
}

/** The list after a new sign-in, when nothing is kept. */
async function loadWhole(name: Name) {
  // A new session has no kept lists. It is the colleague's, so those behind `api` stay for the
  // next measurement.
  await colleague.signIn('owner@alpha.test');
  return lists[name](colleague.api);
}

const ORDERS: Record<Name, string> = {
  students: 'students where archived_for_vertical_switch_at is null order by created_at desc, id',
  sessions: 'attendance_sessions where archived_at is null order by started_at desc, id',
  'archived sessions':
    'attendance_sessions where archived_at is not null order by archived_at desc, started_at desc, id',
  requests: 'booking_requests order by created_at desc, id',
  'pending requests': `booking_requests where status = 'pending' order by created_at desc, id`,
  codes: 'booking_codes order by created_at desc, code',
};

test('a second call during the first load of a list waits for the same rows', async () => {
  await host.signIn('owner@alpha.test'); // drops the kept lists
  const once = await measure('students');
  await host.signIn('owner@alpha.test');
  const before = ground.database.carried();
  const answers = await Promise.all([api.students.list(), api.students.list()]);
  expect(answers).toEqual([once.rows, once.rows]);
  // Two whole loads would come to about twice `once.bytes`. The call that waited adds little more
  // than the checksums.
  expect(ground.database.carried() - before).toBeLessThan(once.bytes * 1.5);
});

// Renaming a group, subject or teacher leaves the `xmin` of the list's own rows alone, so those
// cases show that names are read afresh. R9 and R11 are odd, hence pending at first.
test.each<[Name, change: string]>([
  ['students', `update students set full_name = 'سارة' where full_name = 'S7'`],
  ['students', `delete from students where full_name = 'S8'`],
  ['students', `insert into students (tenant_id, full_name) values ('${ALPHA}', 'New')`],
  ['students', `update students set archived_for_vertical_switch_at = now() where full_name = 'S9'`],
  [
    'sessions',
    `update attendance_sessions set archived_at = now() where id = (select id from attendance_sessions where archived_at is null limit 1)`,
  ],
  [
    'archived sessions',
    `update attendance_sessions set archived_at = null where id = (select id from attendance_sessions where archived_at is not null limit 1)`,
  ],
  ['sessions', `update groups set name = 'أخرى'`],
  ['requests', `update booking_requests set status = 'rejected' where student_name = 'R9'`],
  ['pending requests', `update booking_requests set status = 'approved' where student_name = 'R11'`],
  ['requests', `update groups set name = 'ثالثة'`],
  ['pending requests', `update subjects set name = 'جبر'`],
  ['codes', `update booking_codes set used_count = 1 where code = 'C5'`],
  ['codes', `update teachers set name = 'منى'`],
])('only changed portions of the %s are loaded again: %s', async (name, change) => {
  const first = await measure(name);
  expect((await measure(name)).rows).toEqual(first.rows);
  await query(change);
  const { rows, bytes } = await measure(name);
  // Without this, a change that the list doesn't show would pass unnoticed.
  expect(rows).not.toEqual(first.rows);
  expect(rows).toEqual(await loadWhole(name));
  // 3000 rows in 256 portions are about 12 each, so one changed row costs the checksums and some
  // 12 rows.
  expect(bytes).toBeLessThan(60_000);
  // The host merges changed portions into the kept rows and sorts them itself, so the order is
  // checked against the database's.
  expect(rows.map(({ id }) => id)).toEqual(
    (await query(`select id from ${ORDERS[name]}`)).map(({ id }) => id),
  );
});
