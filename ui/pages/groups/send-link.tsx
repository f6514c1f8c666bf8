import { toast } from 'sonner';
import { weekdayKey, weekdayOf, weeklyLessons } from '../../../common/schedule.ts';
import type { Group } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDate, formatDateTime } from '../../shell/display/instants.ts';
import { Ltr, useConfirm } from '../../shell/kit/index.ts';
import { findNextOnlineLesson } from '../schedule/index.ts';

export const hasLinkToSend = (group: Group) =>
  group.deliveryMode !== 'offline' &&
  (Boolean(group.meetingUrl) || weeklyLessons(group).some(({ meetingUrl }) => meetingUrl));

type Lesson = NonNullable<Parameters<typeof api.groups.sendMeetingLinkNow>[1]>;

/** Sends the next lesson's link to its families at once. The desk can work on while the messages go out. */
export function useSendLink() {
  const { language } = useLanguage();
  const t = useVerticalT();
  const confirm = useConfirm();

  function ask(title: string, { lessonDate, lessonTime, meetingUrl }: Lesson) {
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
      </>
    );
    return confirm({ title, body, confirmText: t('common.send') });
  }

  async function send(id: string, lesson: Lesson): Promise<Delivery | false> {
    const progress = toast.loading(t('groups.toast.send_link_sending'));
    try {
      return await api.groups.sendMeetingLinkNow(id, lesson);
    } catch (failure) {
      const { code, details } = failure as CallFailure;
      if (code !== 'ALREADY_SENT') throw failure;
      toast.dismiss(progress);
      const { sentAt, reachedNobody } = details as { sentAt: string; reachedNobody: boolean };
      const question = reachedNobody ? 'groups.send_link_again_unreached' : 'groups.send_link_again';
      const again = await ask(t(question, { when: formatDateTime(sentAt, language) }), lesson);
      return again && send(id, { ...lesson, sentAt });
    } finally {
      toast.dismiss(progress);
    }
  }

  return useAction(
    async (group: GroupWithRelations) => {
      const next = await findNextOnlineLesson(group);
      if (!next) return refuse('groups.toast.send_link_no_lesson');
      const { originalDate: lessonDate, originalStartTime: lessonTime, meetingUrl } = next;
      if (!meetingUrl) return refuse('groups.toast.send_link_no_url');
      const lesson = { lessonDate, lessonTime, meetingUrl };
      const isMeant = await ask(t('groups.send_link_confirm', { name: group.name }), lesson);
      return isMeant && send(group.id, lesson);
    },
    {
      done: outcomeOf,
      failed: 'groups.toast.send_link_failed',
      codes: {
        NO_MEETING_URL: 'groups.toast.send_link_no_url',
        NOT_ONLINE_GROUP: 'groups.toast.send_link_not_online',
      },
    },
  );
}

type Delivery = Awaited<ReturnType<typeof api.groups.sendMeetingLinkNow>>;

/** In students, not in messages: with WhatsApp on, a family gets two. */
function outcomeOf({ sent, failed, reached, recipients }: Delivery): Message {
  if (sent > 0) return { key: 'groups.toast.send_link_done', params: { sent: reached, total: recipients } };
  if (failed > 0) return { key: 'groups.toast.send_link_failed', tone: 'error' };
  return { key: 'groups.toast.send_link_no_recipients', tone: 'info' };
}
