import { Send } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { useUnsaved } from '../../shell/data/unsaved.ts';
import { Button, Form, Textarea } from '../../shell/kit/index.ts';
import { MESSAGE_LENGTH } from './message-length.ts';

export function ReplyBox({ ticketId, onSent }: { ticketId: string; onSent: () => Promise<void> }) {
  const { t, language } = useLanguage();
  const [reply, setReply] = useState('');
  useUnsaved(reply);
  const send = useAction(() => api.support.reply({ ticketId, body: reply.trim(), locale: language }), {
    failed: 'support.reply_failed',
    close: () => setReply(''),
    after: onSent,
  });
  const placeholder = t('support.reply_placeholder');

  return (
    <Form onSubmit={send}>
      <Textarea
        value={reply}
        onChange={setReply}
        placeholder={placeholder}
        aria-label={placeholder}
        rows={4}
        maxLength={MESSAGE_LENGTH}
        readOnly={send.busy}
      />
      <div className="flex justify-end">
        <Button type="submit" variant="primary" icon={Send} disabled={!reply.trim()} busy={send.busy}>
          {t(send.busy ? 'support.sending' : 'support.send_reply')}
        </Button>
      </div>
    </Form>
  );
}
