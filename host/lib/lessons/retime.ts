import { and, asc, eq, inArray, isNull } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { changeOf } from '../../../common/occurrences.ts';
import { lessonOn } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';

const { lessonScheduleOverrides: overrides } = schema;

/**
 * An override belongs to the lesson with its day and start time. When the group's hours change, its overrides get the
 * new times, even past ones: otherwise cancelled lessons would be back on the calendar.
 */
export async function retimeOverrides(transaction: Database, before: Group, group: Group) {
  const ofGroup = and(eq(overrides.tenantId, group.tenantId), eq(overrides.groupId, group.id));
  const stored = await transaction
    .select()
    .from(overrides)
    .where(and(ofGroup, isNull(overrides.supersedesId)))
    .orderBy(asc(overrides.cancelledAt))
    .for('update');
  const retimed = [...Map.groupBy(stored, ({ originalDate }) => originalDate)].flatMap(([day, changes]) => {
    const lesson = lessonOn(group, day);
    // If the group had no lesson on that weekday before, the day's last override counts.
    const startTime = lessonOn(before, day)?.startTime ?? changes.at(-1)?.originalStartTime ?? '';
    const change = changeOf({ startTime }, changes);
    if (!lesson || !change || change.originalStartTime === lesson.startTime) return [];
    const inTheWay = changes.find(({ originalStartTime }) => originalStartTime === lesson.startTime);
    return [{ id: change.id, lesson, inTheWay }];
  });

  const set = (ids: string[], values: Partial<typeof overrides.$inferInsert>) =>
    transaction
      .update(overrides)
      .set({ ...values, updatedAt: now() })
      .where(and(ofGroup, inArray(overrides.id, ids)));
  for (const { id, inTheWay } of retimed) {
    // This override from still earlier hours belongs to no lesson, but has the time that the other one gets.
    if (inTheWay) await set([inTheWay.id], { supersedesId: id });
  }
  // One statement for each weekday, not for each of many past lessons.
  for (const alike of Map.groupBy(retimed, ({ lesson }) => lesson.weekday).values()) {
    const [{ lesson }] = alike as [(typeof alike)[number]];
    const ids = alike.map(({ id }) => id);
    await set(ids, { originalStartTime: lesson.startTime, originalEndTime: lesson.endTime });
  }
}
