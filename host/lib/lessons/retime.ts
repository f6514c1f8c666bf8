import { and, asc, eq, inArray, isNull } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { changeOf } from '../../../common/occurrences.ts';
import { lessonOn } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';

const { lessonScheduleOverrides: overrides } = schema;

/**
 * A change is tied to its lesson by the day and the hour. When a group's hours change, the changes of its lessons go
 * along, those of the past too: a cancelled lesson would be back on the calendar otherwise.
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
    // On a day that the group didn't meet, the last change still waits for it to meet again.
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
    // Left from still earlier hours, it has held for no lesson since.
    if (inTheWay) await set([inTheWay.id], { supersedesId: id });
  }
  // A group has many past lessons, but no more than seven hours.
  for (const alike of Map.groupBy(retimed, ({ lesson }) => lesson.weekday).values()) {
    const [{ lesson }] = alike as [(typeof alike)[number]];
    const ids = alike.map(({ id }) => id);
    await set(ids, { originalStartTime: lesson.startTime, originalEndTime: lesson.endTime });
  }
}
