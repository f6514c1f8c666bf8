import { beforeAll, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';

const { ground, api, make, query } = await startCentre();

const LONG = 600;
let group: { id: string };
let branchId: string;
beforeAll(async () => {
  group = await make.group();
  branchId = (await make.row(schema.branches, { name: 'Dokki' })).id;
  const rows = `from generate_series(1, ${LONG}) n`;
  await query(`insert into students (tenant_id, full_name) select $1, 'S' || n ${rows}`, [ALPHA]);
  await query(`insert into attendance_sessions (tenant_id, group_id) select $1, $2 ${rows}`, [
    ALPHA,
    group.id,
  ]);
  await query(
    `insert into booking_requests (tenant_id, requested_group_id, subject_id, student_name, parent_phone)
     select $1, id, subject_id, 'R' || n, '010' from groups, generate_series(1, ${LONG}) n where id = $2`,
    [ALPHA, group.id],
  );
});

const lists = {
  students: () => api.students.list({}),
  sessions: () => api.attendance.listSessions(),
  requests: () => api.bookingRequests.list(),
};

test.each(Object.entries(lists))('%s that haven’t changed are not fetched again', async (_, load) => {
  const first = await load();
  const { wasSprung } = ground.database.breakAt({ at: /order by/, loses: 'answer' });
  expect(await load()).toEqual(first);
  expect(wasSprung()).toBe(false);
});

test.each<[keyof typeof lists, change: string]>([
  ['students', `update students set full_name = 'سارة' where full_name = 'S7'`],
  ['students', `delete from students where full_name = 'S8'`],
  ['students', `insert into students (tenant_id, full_name) values ('${ALPHA}', 'New')`],
  ['sessions', `update attendance_sessions set status = 'closed'`],
  ['sessions', `update groups set name = 'أخرى'`],
  ['requests', `update booking_requests set status = 'rejected' where student_name = 'R9'`],
  ['requests', `update groups set name = 'ثالثة'`],
  ['requests', `update subjects set name = 'جبر'`],
])('what a colleague changes shows at the next visit of the %s: %s', async (name, change) => {
  const before = await lists[name]();
  await query(change);
  expect(await lists[name]()).not.toEqual(before);
});

test('each filter has its own list', async () => {
  expect(await lists.students()).not.toEqual([]);
  expect(await api.students.list({ branchId })).toEqual([]);
});
