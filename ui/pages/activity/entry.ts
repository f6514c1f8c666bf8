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
import type { TextKey, VerticalT } from '../../shell/contexts/language.tsx';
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

/** Descriptions are stored in English: only their names and values are shown, after a text for the action. */
export function describeActivity(action: string, description: string | null, t: VerticalT) {
  const key = `activity.action.${action}`;
  const stored = description ?? '';
  if (!isTextKey(key)) return translatePhrase(action, stored, t);
  return t(key) + translatePhrase(action, activityDetail(stored), t);
}

const CHANGE = /(?<from>\w+) → (?<to>\w+)$/;

/** English words and stored codes in descriptions, and the texts that replace them. */
const PHRASES: Record<string, [RegExp, TextKey]> = {
  'auth.first_admin_created': [/^(?<email>\S+) created as the first admin$/, 'activity.phrase.first_admin'],
  'user.create': [/\((?<role>\w+)\)$/, 'activity.phrase.role'],
  'user.role_change': [CHANGE, 'activity.phrase.change'],
  'user.set_branch': [/branch scope$/, 'activity.phrase.unpinned'],
  'booking.status_change': [CHANGE, 'activity.phrase.change'],
  'student.delete': [/\(with (?<count>\d+) attendance record\(s\)\)$/, 'activity.phrase.with_attendance'],
  'booking_request.auto_approve': [/ via code /, 'activity.phrase.via_code'],
  'booking.transfer': [/ to /, 'activity.phrase.to'],
  'lesson.reschedule': [/ to /, 'activity.phrase.to'],
};

function translatePhrase(action: string, text: string, t: VerticalT) {
  const phrase = PHRASES[action];
  const match = phrase?.[0].exec(text);
  if (!phrase || !match) return text;
  const values = Object.entries(match.groups ?? {}).map(([name, value]) => {
    const code = [`users.role.${value}`, `activity.status.${value}`].find(isTextKey);
    return [name, code ? t(code) : value];
  });
  return text.replace(match[0], () => t(phrase[1], Object.fromEntries(values)));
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

export const activitySubject = (action: string, description: string | null) =>
  SUBJECTS[action]?.exec(description ?? '')?.[1];
