import { now } from '../../../../common/clock.ts';
import { timeToMinutes, WEEKDAYS } from '../../../../common/schedule.ts';
import type { Weekday } from '../../../../db/schema/index.ts';
import type { GroupValues } from './values.ts';

export const USUAL_LEAD_MINUTES = 60;
/** A link must be saved this long before the reminder is sent. */
export const REMINDER_MARGIN_MINUTES = 30;

const extractZoomMeetingId = (link: string) => /zoom\.us\/[js]\/(\d+)/i.exec(link)?.[1];

type Meeting = Pick<GroupValues, 'meetingUrl' | 'meetingId' | 'meetingPassword'>;

const meetingOf = (link: string) => extractZoomMeetingId(link) ?? link.trim();

/**
 * Takes the meeting id from a Zoom link, unless another id was typed. The `stored` passcode is only shown with the
 * stored meeting: families would be sent it for the new one too.
 */
export function withLink(
  { meetingUrl, meetingId, ...typed }: Meeting,
  link: string,
  stored: Meeting,
): Meeting {
  const follows = !meetingId || meetingId === extractZoomMeetingId(meetingUrl);
  const isStored = !stored.meetingUrl || meetingOf(link) === meetingOf(stored.meetingUrl);
  const passcode = typed.meetingPassword === stored.meetingPassword ? '' : typed.meetingPassword;
  return {
    meetingUrl: link,
    meetingId: (follows && extractZoomMeetingId(link)) || meetingId,
    meetingPassword: isStored ? typed.meetingPassword || stored.meetingPassword : passcode,
  };
}

/** In the application's time zone. Undefined without a day or a time. */
export function minutesUntilNextLesson(days: Weekday[], startTime: string, from = now()) {
  const startOn = (offset: number) =>
    new Date(from.getFullYear(), from.getMonth(), from.getDate() + offset, 0, timeToMinutes(startTime));
  const next = Array.from({ length: 8 }, (_, offset) => startOn(offset)).find(
    start => start > from && days.some(day => day === WEEKDAYS[start.getDay()]),
  );
  return next && Math.round((next.getTime() - from.getTime()) / 60_000);
}
