/*
 * Stores changes to single lessons of the groups that aren't archived, then a log of the messages
 * about them. Groups, semesters, subscriptions and students must be there already. Each group is
 * paired with the days around today that lie in its semester, `lessonOn` tells whether it meets on
 * that day, and random draws decide what happens. Only changes with `notificationSentAt` lead to
 * messages, which refer to the stored change by its id.
 */
import { addDays } from '../../common/day.ts';
import { lessonOn } from '../../common/schedule.ts';
import { schema } from '../../db/client.ts';
import { REFERENCE_TYPE } from '../../host/lib/lessons/expectations.ts';
import { addressesOf } from '../../host/lib/notifications/reached.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';

type Override = NewRow<typeof schema.lessonScheduleOverrides>;

const REASONS = ['المدرس عنده ظرف طارئ', 'امتحانات الشهر في المدارس', 'صيانة في القاعة', null];

/** In the weeks around today, a few lessons are cancelled or moved, and some online ones have their own link. */
export async function addLessonChanges({ add, rows, random, staff, today }: Sample) {
  // Two weeks back and two ahead, with today in the middle: -14 to 14 makes 29 days.
  const days = Array.from({ length: 29 }, (_, i) => addDays(today, i - 14));
  const lessons = rows(schema.groups)
    .filter(({ archivedAt }) => !archivedAt)
    .flatMap(group => {
      // A missing semester leaves both dates empty. No day is <= '', so such a group gets no
      // lessons.
      const { startDate = '', endDate = '' } =
        rows(schema.semesters).find(({ id }) => id === group.semesterId) ?? {};
      return days.filter(day => startDate <= day && day <= endDate).map(day => ({ group, day }));
    });

  const changes = lessons.flatMap(({ group, day }, i): Override[] => {
    const lesson = lessonOn(group, day);
    if (!lesson) return [];
    const decidedAt = instantOn(addDays(day, -2));
    const row = {
      groupId: group.id,
      originalDate: day,
      originalStartTime: lesson.startTime,
      originalEndTime: lesson.endTime,
      cancelledBy: random.pick(staff)?.id,
      cancelledAt: decidedAt,
      createdAt: decidedAt,
    };
    const told = { ...row, reason: random.pick(REASONS), notificationSentAt: decidedAt };
    // No slot in `addGroups` touches 12:00 to 13:30, so a moved lesson doesn't clash with a
    // regular one.
    const noon = { newDate: addDays(day, random.int(1, 4)), newStartTime: '12:00', newEndTime: '13:30' };
    if (random.chance(0.04)) return [{ ...told, action: 'cancelled' }];
    if (random.chance(0.04)) return [{ ...told, ...noon, action: 'rescheduled' }];
    // The draws follow each other: 4% are cancelled, 4% of the remaining 96% are moved, and a
    // fifth of what is left gets a link if it isn't offline, about 18% of such lessons.
    if (lesson.deliveryMode === 'offline' || random.chance(0.8)) return [];
    const meetingUrlOverride = `https://meet.example/revision-${i}`;
    // Built from `row` and not from `told`: without `notificationSentAt` it adds nothing to the
    // log.
    return [{ ...row, action: 'meta', meetingUrlOverride, leadTimeOverrideMinutes: 30 }];
  });
  const stored = await add(schema.lessonScheduleOverrides, changes);

  const addresses = new Map(
    rows(schema.students).map(({ id, email, parentPhone: phone }) => [id, addressesOf({ email, phone })[0]]),
  );
  // One message for each subscription of the group, whatever its status, with the kind
  // `lesson_cancelled` or `lesson_rescheduled`.
  const messages = stored.flatMap(({ id: referenceId, groupId, action, notificationSentAt: sentAt }) =>
    sentAt
      ? rows(schema.subscriptions)
          .filter(enrolment => enrolment.groupId === groupId)
          .map(({ studentId }) => ({
            sentAt,
            kind: `lesson_${action}`,
            toAddress: addresses.get(studentId) ?? '',
            subject: '',
            status: 'sent' as const,
            referenceType: REFERENCE_TYPE,
            referenceId,
          }))
      : [],
  );
  await add(schema.emailLog, messages);
}
