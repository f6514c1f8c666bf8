import type { TextParams } from '../../../common/texts.ts';
import type { Reason } from '../reasons.ts';

/* Messages to families. Days are YYYY-MM-DD, times HH:mm. */

export interface NotificationRecipient {
  studentId?: string;
  name: string;
  email: string | null;
  /** As it was typed. */
  phone: string | null;
  locale: 'ar' | 'en';
  /** What this family's message says otherwise than the others'. */
  told?: ToldSlot & Partial<Record<'lessonDate' | 'lessonTime' | 'oldDate' | 'oldTime', string>>;
}

/** When the family expects the lesson, if a message gave another time than the schedule. */
interface ToldSlot {
  toldDate?: string;
  toldTime?: string;
}

interface LessonChange extends ToldSlot {
  groupName: string;
  isOnline?: boolean;
  reason?: string | null;
}

interface Events {
  lesson_cancelled: LessonChange & { lessonDate: string; lessonTime: string };
  lesson_rescheduled: LessonChange & { oldDate: string; oldTime: string; newDate: string; newTime: string };
  group_switched_online: {
    groupName: string;
    deliveryMode: 'online' | 'hybrid';
    meetingProvider?: string | null;
  };
  lesson_reminder: {
    groupName: string;
    teacherName?: string | null;
    lessonDate: string;
    lessonTime: string;
    meetingUrl: string;
    meetingPassword?: string | null;
    meetingProvider?: string | null;
    reminderKind?: 'lead' | 'final' | 'manual';
    minutesUntil?: number | null;
  };
  parent_email_changed: { studentName: string; newEmailMasked: string; changedAt: string };
}

export type Notice<Event extends keyof Events = keyof Events> = {
  [E in Event]: { event: E; centerName: string; _vertical?: string } & Events[E];
}[Event];

/** A change of address is only told to the old address, by e-mail. */
export type ChannelNotice = Notice<Exclude<keyof Events, 'parent_email_changed'>>;

/** Why a service takes no messages from the centre until somebody puts it right, with the values of that text. */
export interface Outage {
  reason: Reason;
  details?: TextParams;
}

export interface ChannelResult {
  channel: 'email' | 'whatsapp';
  /**
   * `skipped`: the recipient has no such address, or the centre doesn't send this event that way.
   * `dropped`: the change was undone before this message was sent.
   */
  status: 'sent' | 'failed' | 'skipped' | 'dropped';
  recipient: NotificationRecipient;
  error?: string;
  outage?: Outage;
}

export interface SendResult {
  results: ChannelResult[];
  anySent: boolean;
  /** Each once. */
  outages: Outage[];
  /** The change was undone while messages were being sent, so the remaining families weren't told. */
  wasUndone?: true;
}
