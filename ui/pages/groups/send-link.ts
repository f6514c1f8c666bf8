import { toast } from 'sonner';
import type { Group } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { useAction } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';

export const hasLinkToSend = (group: Group) => group.deliveryMode !== 'offline' && Boolean(group.meetingUrl);

/** Sends a group's meeting link to its families at once. The desk can work on while the messages go out. */
export function useSendLink() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  return useAction(
    async ({ id, name }: Group) => {
      const question = { title: t('groups.send_link_confirm', { name }), confirmText: t('common.send') };
      if (!(await confirm(question))) return false;
      const progress = toast.loading(t('groups.toast.send_link_sending'));
      return api.groups.sendMeetingLinkNow(id).finally(() => toast.dismiss(progress));
    },
    {
      done: outcomeOf,
      failed: 'groups.toast.send_link_failed',
      codes: {
        ALREADY_SENT: 'groups.toast.send_link_already_sent',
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
