/*
 * Sends a reply to a support ticket and then lets the parent refresh through onSent. The draft is
 * kept under the ticket's id, so each ticket has its own.
 */
import { Send } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Button, Form, isWriting, Textarea } from '../../shell/kit/index.ts';
import { MESSAGE_LENGTH } from './message-length.ts';

interface ReplyBoxProps {
  ticketId: string;
  isClosed: boolean;
  onSent: () => Promise<void>;
}

/** After the ticket was closed, an unsent reply stays visible, so that it can be copied into a new ticket. */
export function ReplyBox({ ticketId, isClosed, onSent }: ReplyBoxProps) {
  const { t, language } = useLanguage();
  const form = useForm({
    keptAs: ticketId,
    initial: { body: '' },
    save: ({ body }) => api.support.reply({ ticketId, body: body.trim(), locale: language }),
    failed: 'support.reply_failed',
    async after(): Promise<void> {
      // Clearing comes first: the form then counts as unchanged, so the box can vanish if the
      // ticket turns out to be closed. Focus is moved only if the user isn't already writing.
      form.restart();
      if (!isWriting()) form.controls.leadToFirst();
      await onSent();
    },
  });
  // Has to follow the hooks. A closed ticket without a draft shows nothing; with a draft, the text
  // stays but sending is disabled.
  if (isClosed && !form.isChanged) return null;
  const placeholder = t('support.reply_placeholder');

  return (
    <Form onSubmit={form.submit}>
      <Textarea
        {...form.bind('body')}
        placeholder={placeholder}
        aria-label={placeholder}
        rows={4}
        maxLength={MESSAGE_LENGTH}
        readOnly={form.busy}
      />
      <div className="flex justify-end">
        <Button
          type="submit"
          variant="primary"
          icon={Send}
          disabled={isClosed || !form.values.body.trim()}
          busy={form.busy}
        >
          {t(form.busy ? 'support.sending' : 'support.send_reply')}
        </Button>
      </div>
    </Form>
  );
}
