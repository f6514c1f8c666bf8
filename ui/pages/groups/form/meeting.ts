import { now } from '../../../../common/clock.ts';
import { timeToMinutes, WEEKDAYS } from '../../../../common/schedule.ts';
import type { Weekday } from '../../../../db/schema/index.ts';

export const USUAL_LEAD_MINUTES = 60;
/** How long before it is due the scheduled reminder must know of a link. */
export const REMINDER_MARGIN_MINUTES = 30;

const extractZoomMeetingId = (link: string) => /zoom\.us\/[js]\/(\d+)/i.exec(link)?.[1];

interface Meeting {
  meetingUrl: string;
  meetingId: string;
}

/** The meeting id follows a Zoom link, unless somebody has typed another. */
export function withLink({ meetingUrl, meetingId }: Meeting, link: string): Meeting {
  const follows = !meetingId || meetingId === extractZoomMeetingId(meetingUrl);
  return { meetingUrl: link, meetingId: (follows && extractZoomMeetingId(link)) || meetingId };
}

/** What tells one meeting from another: a Zoom link can carry its passcode or lack it. */
export const meetingOf = (link: string) => extractZoomMeetingId(link) ?? link.trim();

interface Access extends Meeting {
  meetingPassword: string;
}

/** What was kept of another meeting than the link's, and would go to the families with it. */
export function leftover({ meetingUrl, meetingId, meetingPassword }: Access, stored?: Access) {
  const linked = extractZoomMeetingId(meetingUrl);
  if (linked && meetingId && meetingId !== linked) return 'meeting_id';
  const isOtherMeeting =
    stored?.meetingUrl && meetingUrl && meetingOf(stored.meetingUrl) !== meetingOf(meetingUrl);
  return isOtherMeeting && meetingPassword && meetingPassword === stored.meetingPassword
    ? 'meeting_password'
    : undefined;
}

/** By this computer's clock; undefined without a day or a time. */
export function minutesUntilNextLesson(days: Weekday[], startTime: string, from = now()) {
  const startOn = (offset: number) =>
    new Date(from.getFullYear(), from.getMonth(), from.getDate() + offset, 0, timeToMinutes(startTime));
  const next = Array.from({ length: 8 }, (_, offset) => startOn(offset)).find(
    start => start > from && days.some(day => day === WEEKDAYS[start.getDay()]),
  );
  return next && Math.round((next.getTime() - from.getTime()) / 60_000);
}
