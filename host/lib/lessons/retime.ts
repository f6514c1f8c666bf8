import { and, eq, gte, isNull, or } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { today } from '../../../common/day.ts';
import { changeOf } from '../../../common/occurrences.ts';
import { lessonOn } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';

const { lessonScheduleOverrides: overrides } = schema;

/**
 * A change is tied to its lesson by the day and the hour. When a group's hours change, those of the coming lessons go
 * along: a cancelled one would be back on the calendar otherwise, and its families would be reminded of it.
 */
export async function retimeOverrides(transaction: Database, before: Group, group: Group) {
  const { id: groupId, tenantId } = group;
  const coming = await transaction
    .select()
    .from(overrides)
    .where(
      and(
        eq(overrides.tenantId, tenantId),
        eq(overrides.groupId, groupId),
        isNull(overrides.supersedesId),
        or(gte(overrides.originalDate, today()), gte(overrides.newDate, today())),
      ),
    )
    .for('update');
  for (const [day, changes] of Map.groupBy(coming, ({ originalDate }) => originalDate)) {
    const lesson = lessonOn(group, day);
    // One that was left from still earlier hours holds for no lesson, and must not come to hold for this one.
    const change = changeOf({ startTime: lessonOn(before, day)?.startTime ?? '' }, changes);
    const isTaken = changes.some(({ originalStartTime }) => originalStartTime === lesson?.startTime);
    if (!lesson || !change || isTaken) continue;
    await transaction
      .update(overrides)
      .set({
        originalStartTime: lesson.startTime,
        originalEndTime: lesson.endTime,
        updatedAt: now(),
      })
      .where(and(eq(overrides.id, change.id), eq(overrides.tenantId, tenantId)));
  }
}
