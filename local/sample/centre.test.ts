/*
 * Fills one centre in a test database and checks the stored rows with SQL. Each rule is the part
 * of a query that follows "select 1 from" and selects violations, so it holds if nothing comes
 * back. Rules that span several tables are tested on the finished sample, after every step has
 * run.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startDatabase } from '../../tests/support/database.ts';
import { fillCentre } from './centre.ts';
import { ALPHA } from './index.ts';

/** Each query finds the rows that break the rule. */
const RULES = {
  'stock is the sum of its movements': `products p
    where current_stock <> (select coalesce(sum(qty), 0) from product_stock_movements where product_id = p.id)`,
  'no teacher or room is in two places': `groups a join groups b on a.id < b.id
    where a.schedule_json->'days' = b.schedule_json->'days'
      and a.schedule_json->>'start_time' = b.schedule_json->>'start_time'
      and (a.teacher_id = b.teacher_id or a.schedule_json->>'location' = b.schedule_json->>'location')`,
  'teachers teach their own subjects': `groups left join subject_teachers link using (teacher_id, subject_id)
    where link is null`,
  'no group is over its capacity': `groups g
    where capacity < (select count(*) from subscriptions where group_id = g.id and status = 'active')`,
  'students attend only the groups that they were in': `attendance_checkins c join attendance_sessions s on s.id = session_id
    where not exists (select from subscriptions where student_id = c.student_id and group_id = s.group_id)
      or checked_in_at not between started_at and coalesce(closed_at, now())`,
  'enrolments suit their groups': `subscriptions e join groups g on g.id = group_id join students s on s.id = student_id
    where g.gender not in ('mixed', s.gender) or (e.status = 'active' and g.status <> 'active')
      or e.end_date < e.start_date or attendance_code is null`,
};

test('the sample centre obeys the rules of the application', async () => {
  const { db, stop } = await startDatabase();
  // Registered before the centre is filled, so that the database is also stopped when filling or a
  // check fails.
  onTestFinished(stop);
  await fillCentre(db, ALPHA);
  for (const [rule, breaking] of Object.entries(RULES)) {
    // The rule's name is passed as the message, so a failure tells which one was broken.
    expect((await db.execute(`select 1 from ${breaking}`)).rows, rule).toEqual([]);
  }
  // The rules would also pass on an empty table. This makes sure that there are subscriptions, and
  // in three different states.
  const states = await db.execute('select distinct status from subscriptions');
  expect(states.rows).toHaveLength(3);
});
