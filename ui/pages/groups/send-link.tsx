import { toast } from 'sonner';
import { weekdayKey, weekdayOf, weeklyLessons } from '../../../common/schedule.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { whileSending } from '../../shell/data/untold.tsx';
import { isolated, listNames } from '../../shell/display/format.ts';
import { formatDate, formatDateTime } from '../../shell/display/instants.ts';
import { Ltr, useConfirm } from '../../shell/kit/index.ts';
import { findNextOnlineLesson } from '../schedule/index.ts';
import { useNameUntold } from './untold.tsx';

/** The link was sent before: `told` students have it, and it can be sent to those with the names `untold`. */
interface AlreadySent extends Pick<Delivery, 'missed'> {
  sentAt: string;
  reachedNobody: boolean;
  told: number;
  untold: string[];
}

type Lesson = NonNullable<Parameters<typeof api.groups.sendMeetingLinkNow>[1]>;

/** The group's own, or that of a weekday. */
export const hasLink = (group: GroupWithRelations) =>
  group.deliveryMode !== 'offline' && [group, ...weeklyLessons(group)].some(({ meetingUrl }) => meetingUrl);

/** Sends the next lesson's link now, without waiting for the scheduled reminder. */
export function useSendLink() {
  const { language } = useLanguage();
  const t = useVerticalT();
  const confirm = useConfirm();
  const nameUntold = useNameUntold();

  function ask(title: string, { lessonDate, lessonTime, meetingUrl }: Lesson, names?: string) {
    const start = `${lessonDate}T${lessonTime}`;
    const day = t(`groups.form.day_${weekdayKey(weekdayOf(lessonDate))}`);
    const lesson = t('groups.send_link_lesson', {
      day,
      date: formatDate(start, language),
      time: isolated(lessonTime),
    });
    const body = (
      <>
        {lesson}
        <br />
        <span className="wrap-anywhere">
          <Ltr>{meetingUrl}</Ltr>
        </span>
        {names && (
          <>
            <br />
            {t('groups.send_link_untold', { names })}
          </>
        )}
      </>
    );
    return confirm({ title, body, confirmText: t('common.send') });
  }

  async function send(group: GroupWithRelations, lesson: Lesson): Promise<Delivery | false> {
    const progress = toast.loading(t('groups.toast.send_link_sending'));
    try {
      return await whileSending(api.groups.sendMeetingLinkNow(group.id, lesson));
    } catch (failure) {
      const { code, details } = failure as CallFailure;
      if (code !== 'ALREADY_SENT') throw failure;
      toast.dismiss(progress);
      const { sentAt, reachedNobody, told, untold, missed } = details as AlreadySent;
      if (!untold.length) {
        nameMissed({ missed }, group); // the last dialog may have been closed after two calls
        refuse(`groups.toast.send_link_${told ? 'already_sent' : 'no_recipients'}`);
      }
      const question = told ? 'rest' : reachedNobody ? 'again_unreached' : 'again';
      const title = t(`groups.send_link_${question}`, { when: formatDateTime(sentAt, language) });
      const again = await ask(title, lesson, told ? listNames(untold) : undefined);
      return again && send(group, { ...lesson, sentAt });
    } finally {
      toast.dismiss(progress);
    }
  }

  const nameMissed = ({ missed }: Pick<Delivery, 'missed'>, { name }: GroupWithRelations) =>
    nameUntold(t('groups.send_link_missed', { name }), missed);

  return useAction(
    async (group: GroupWithRelations) => {
      const next = await findNextOnlineLesson(group.id);
      if (!next) return refuse('groups.toast.send_link_no_lesson');
      const { originalDate: lessonDate, originalStartTime: lessonTime, meetingUrl } = next;
      if (!meetingUrl) return refuse('groups.toast.send_link_no_url');
      const lesson = { lessonDate, lessonTime, meetingUrl };
      const isMeant = await ask(t('groups.send_link_confirm', { name: next.groupName }), lesson);
      return isMeant && send(group, lesson);
    },
    {
      done: outcomeOf,
      after: nameMissed,
      failed: 'groups.toast.send_link_failed',
      codes: {
        NO_MEETING_URL: 'groups.toast.send_link_no_url',
        NOT_ONLINE_GROUP: 'groups.toast.send_link_not_online',
      },
    },
  );
}

type Delivery = Awaited<ReturnType<typeof api.groups.sendMeetingLinkNow>>;

/** Counts students, not messages: with WhatsApp on, a family gets two. */
function outcomeOf({ sent, failed, reached, recipients, outages: why }: Delivery): Message {
  if (sent > 0)
    return { key: 'groups.toast.send_link_done', params: { sent: reached, total: recipients }, why };
  if (failed > 0) return { key: 'groups.toast.send_link_failed', why, tone: 'error' };
  return { key: 'groups.toast.send_link_no_recipients', tone: 'info' };
}
