import {
  CircleX,
  DoorClosed,
  LogIn,
  LogOut,
  ShieldCheck,
  UserPlus,
  UserRoundCheck,
  UserRoundX,
} from 'lucide-react';
import { isTextKey } from '../../../common/texts.ts';
import type { ActivityEntry } from '../../../host/handlers/activity.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import type { TileStyle } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';

const { students, bookings, exams, bookingRequests, attendance, settings, activity } = PAGES;

const ACTIVITY_STYLES: Record<string, TileStyle> = {
  'auth.signin': { icon: LogIn, tone: 'mint' },
  'auth.signout': { icon: LogOut, tone: 'neutral' },
  'user.create': { icon: UserPlus, tone: 'sky' },
  'user.role_change': { icon: ShieldCheck, tone: 'lavender' },
  'user.enable': { icon: UserRoundCheck, tone: 'mint' },
  'user.disable': { icon: UserRoundX, tone: 'rose' },
  'student.create': { icon: students.icon, tone: 'sky' },
  'student.update': { icon: students.icon, tone: 'lavender' },
  'student.delete': { icon: students.icon, tone: 'rose' },
  'booking.create': { icon: bookings.icon, tone: 'lavender' },
  'booking.status_change': { icon: exams.icon, tone: 'peach' },
  'booking.delete': { icon: CircleX, tone: 'rose' },
  'booking_request.create': { icon: bookingRequests.icon, tone: 'sky' },
  'booking_request.approve': { icon: exams.icon, tone: 'mint' },
  'booking_request.reject': { icon: CircleX, tone: 'rose' },
  'attendance.session_open': { icon: attendance.icon, tone: 'lime' },
  'attendance.session_close': { icon: DoorClosed, tone: 'neutral' },
  'settings.update': { icon: settings.icon, tone: 'lavender' },
};

export const activityActionStyle = (action: string): TileStyle =>
  ACTIVITY_STYLES[action] ?? { icon: activity.icon, tone: 'neutral' };

export const activityToneClass = (action: string) => `tone-${activityActionStyle(action).tone}`;

/** The action in the reader's language, with the end of the description, which is stored in English. */
export function describeActivity(action: string, description: string | null, t: VerticalT) {
  const key = `activity.action.${action}`;
  const stored = description ?? '';
  return isTextKey(key) ? t(key) + activityDetail(stored) : stored;
}

function activityDetail(description: string) {
  for (const [mark, join] of [
    [': ', ': '],
    [' from ', ' '],
  ] as const) {
    const start = description.indexOf(mark);
    if (start < 0) continue;
    const detail = description.slice(start + mark.length).trim();
    return detail && join + detail;
  }
  const inBrackets = description.match(/\(([^)]*)\)\s*$/)?.[1];
  return inBrackets === undefined ? '' : ` (${inBrackets})`;
}

const ADDRESS = /(\S+@\S+)/;

/** Finds names in descriptions that `describeActivity` leaves out. */
const SUBJECTS: Record<string, RegExp> = {
  'user.create': ADDRESS,
  'user.role_change': ADDRESS,
  'user.set_branch': ADDRESS,
  'user.enable': ADDRESS,
  'user.disable': ADDRESS,
  'booking.create': /^Booked (.+?) into group /,
  'booking.transfer': /^Transferred (.+?) from /,
  'attendance.session_open': / for group (.+)/,
  'lesson.cancel': /^Cancelled (.+) on \d/,
  'lesson.reschedule': /^Rescheduled (.+) from \d/,
  'lesson.meeting_override': /^Set meeting override for (.+) on \d/,
};

export const activitySubject = ({ action, description, metadata }: ActivityEntry) =>
  SUBJECTS[action]?.exec(description ?? '')?.[1] ?? (metadata?.studentName as string | undefined);
