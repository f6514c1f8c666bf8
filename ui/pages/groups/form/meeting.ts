import { now } from '../../../../common/clock.ts';
import { timeToMinutes, WEEKDAYS } from '../../../../common/schedule.ts';
import type { Weekday } from '../../../../db/schema/index.ts';
import type { GroupValues } from './values.ts';

/** A link must be saved this long before the reminder is sent. */
export const REMINDER_MARGIN_MINUTES = 30;

const extractZoomMeetingId = (link: string) => /zoom\.us\/[js]\/(\d+)/i.exec(link)?.[1];

type Meeting = Pick<GroupValues, 'meetingUrl' | 'meetingId' | 'meetingPassword'>;

const meetingOf = (link: string) => extractZoomMeetingId(link) ?? link.trim();

/**
 * Takes the meeting id from a Zoom link, unless another id was typed. The `stored` passcode is left out for another
 * meeting than the stored one: families would be sent it.
 */
export function withLink(
  { meetingUrl, meetingId, meetingPassword }: Meeting,
  link: string,
  stored: Meeting,
): Meeting {
  const follows = !meetingId || meetingId === extractZoomMeetingId(meetingUrl);
  const typedPassword = meetingPassword === stored.meetingPassword ? '' : meetingPassword;
  const isOther = stored.meetingUrl && meetingOf(link) !== meetingOf(stored.meetingUrl);
  return {
    meetingUrl: link,
    meetingId: (follows && extractZoomMeetingId(link)) || meetingId,
    meetingPassword: typedPassword || (isOther ? '' : stored.meetingPassword),
  };
}

/** In the application's time zone. Undefined without a lesson that has a time. */
export function minutesUntilNextLesson(lessons: { day: Weekday; startTime: string }[], from = now()) {
  const starts = Array.from({ length: 8 }, (_, offset) => {
    const date = new Date(from.getFullYear(), from.getMonth(), from.getDate() + offset);
    const lesson = lessons.find(({ day }) => day === WEEKDAYS[date.getDay()]);
    return date.setHours(0, timeToMinutes(lesson?.startTime ?? ''));
  });
  const next = starts.find(start => start > +from);
  return next && Math.round((next - +from) / 60_000);
}
