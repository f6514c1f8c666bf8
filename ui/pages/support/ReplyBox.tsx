import { Send } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Button, Form, Textarea } from '../../shell/kit/index.ts';
import { MESSAGE_LENGTH } from './message-length.ts';

export function ReplyBox({ ticketId, onSent }: { ticketId: string; onSent: () => Promise<void> }) {
  const { t, language } = useLanguage();
  const form = useForm({
    initial: { body: '' },
    save: ({ body }) => api.support.reply({ ticketId, body: body.trim(), locale: language }),
    failed: 'support.reply_failed',
    close: (): void => form.restart(),
    after: onSent,
  });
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
          disabled={!form.values.body.trim()}
          busy={form.busy}
        >
          {t(form.busy ? 'support.sending' : 'support.send_reply')}
        </Button>
      </div>
    </Form>
  );
}
