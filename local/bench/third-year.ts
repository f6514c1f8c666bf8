import type { Page } from 'playwright-core';
import { WEEKDAYS } from '../../common/schedule.ts';
import { schema } from '../../db/client.ts';
import type { Ground } from '../../tests/support/ground.ts';
import { visit, watchCalls } from '../../tests/support/visit.ts';
import { fillCentre } from '../sample/centre.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, middle, time } from './measure.ts';

const ROUNDS = 3;

/** On a line of 8 Mbit/s, with the database 50 ms away. */
export const thirdYear: Measure = async ground => {
  await fillThreeYears(ground);
  return measureWaits(ground);
};

async function measureWaits(ground: Ground) {
  const scheduleJson = { days: [...WEEKDAYS], start_time: '16:00', end_time: '17:30', location: null };
  const group = await ground.make.group({ name: 'أحياء السنة التالتة', capacity: 0, scheduleJson });
  const student = await ground.make.student({ fullName: 'مريم السنة التالتة' });
  await ground.make.enrolment({ groupId: group.id, studentId: student.id });
  const applicants = Array.from({ length: ROUNDS }, (_, i) => `متقدم ${i + 1}`);
  for (const [i, studentName] of applicants.entries()) {
    await ground.make.row(schema.bookingRequests, {
      studentName,
      parentPhone: `+2010999000${i}0`,
      subjectId: group.subjectId,
      requestedGroupId: group.id,
    });
  }
  await ground.database.query('analyze');

  const host = await ground.startHost();
  await host.signIn('owner@alpha.test');
  const page = await ground.openWindow(host, { path: '/profile' });
  await watchCalls(page);
  await visit(page, '/support');
  ground.database.delay(50);
  ground.database.throttle(8);

  const rowOf = (name: string) => page.getByRole('row').filter({ hasText: name });
  const requestsFarMs = await time(async () => {
    await page.evaluate(`location.hash = '#/booking-requests'`);
    await rowOf(applicants[0] as string).waitFor();
  });
  const approvals: number[] = [];
  let bytes = 0;
  for (const name of applicants) {
    const approve = rowOf(name).locator('.btn-primary:enabled');
    await approve.waitFor();
    const before = ground.database.carried();
    approvals.push(
      await time(async () => {
        await approve.click();
        await rowOf(name).filter({ hasText: 'مقبولة' }).waitFor();
      }),
    );
    bytes = ground.database.carried() - before;
  }

  await visit(page, '/attendance');
  const rollCallFarMs = await timeRollCall(page, group.name, student.fullName);
  return [
    'a centre in its third year, at 8 Mbit/s and 50 ms away',
    `from the sidebar to the first pending request: ${requestsFarMs} ms (aim 3000)`,
    `from "approve" until the list is true again: ${middle(approvals)} ms (aim 2000), ${Math.round(bytes / 1000)} kB`,
    `from "start" to the roll: ${rollCallFarMs} ms (aim 2000)`,
  ];
}

async function timeRollCall(page: Page, group: string, student: string) {
  await page.getByRole('button', { name: 'بدء جلسة' }).click();
  const choice = page.getByRole('combobox', { name: 'المجموعة' });
  await choice.click();
  await page.getByRole('option', { name: group }).click();
  return time(async () => {
    await page.getByRole('button', { name: 'ابدأ', exact: true }).click();
    await page.getByRole('listitem').filter({ hasText: student }).first().waitFor();
  });
}

/** As many rows as a large centre has in its third year, among them 60,000 sales. */
export async function fillThreeYears({ database: { db, query } }: Ground) {
  await fillCentre(db, ALPHA, 'large');
  const upTo = (table: string, count: number) =>
    `generate_series(1, ${count} - (select count(*)::int from ${table} where tenant_id = '${ALPHA}')) n`;
  await query(
    `insert into students (tenant_id, full_name, phone, parent_phone, grade, created_at)
     select '${ALPHA}', 'محمد أحمد محمود ' || n, '+2010' || 20000000 + n, '+2012' || 20000000 + n, 'أولى ثانوي',
       now() - n * interval '1 hour'
     from ${upTo('students', 15_000)}`,
  );
  await query(
    `insert into groups (tenant_id, name, subject_id, teacher_id, semester_id, schedule_json, status, archived_at)
     select tenant_id, name, subject_id, teacher_id, semester_id, schedule_json, 'inactive', now()
     from groups where tenant_id = '${ALPHA}'`,
  );
  await query(
    `insert into attendance_sessions (tenant_id, group_id, status, started_at, closed_at)
     select '${ALPHA}', ids[1 + n % cardinality(ids)], 'closed', now() - n * interval '2 hours', now()
     from ${upTo('attendance_sessions', 11_400)},
       (select array_agg(id) as ids from groups where tenant_id = '${ALPHA}') g`,
  );
  await query(
    `insert into product_sales (tenant_id, product_id, student_id, qty, unit_price, total, sold_at)
     select tenant_id, product_id, student_id, qty, unit_price, total, sold_at - n * interval '1 year'
     from product_sales, generate_series(1, 2) n where tenant_id = '${ALPHA}'`,
  );
  await query(
    `insert into booking_requests (tenant_id, subject_id, requested_group_id, status, student_name, student_phone,
       parent_phone, parent_email, student_grade, payment_method, payment_status, reviewed_at, cancel_token, created_at)
     select '${ALPHA}', g.subject_id, g.id, 'approved', 'محمد أحمد محمود ' || n, '+2010' || 20000000 + n,
       '+2012' || 20000000 + n, n || '@example.test', 'أولى ثانوي', 'cash', 'confirmed', now(), md5(n::text),
       now() - n * interval '30 minutes'
     from ${upTo('booking_requests', 40_000)}
     join (select id, subject_id, row_number() over () as place from groups where tenant_id = '${ALPHA}') g
       on g.place = 1 + n % 600`,
  );
}
