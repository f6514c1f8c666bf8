/*
 * Takes the subject and text of a new support ticket and sends them with the user's language.
 * useForm keeps the draft under 'ticket', so leaving the view need not lose it. After a successful
 * save the draft is cleared and the parent receives the new ticket's id. Inputs are read-only
 * while sending, so the text can't drift from what was sent.
 */
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { refuse } from '../../shell/data/operations.ts';
import { Button, Card, Field, Form, Input, Textarea } from '../../shell/kit/index.ts';
import { BackToTickets } from './BackToTickets.tsx';
import { MESSAGE_LENGTH } from './message-length.ts';

interface NewTicketFormProps {
  onBack: () => void;
  onCreated: (ticketId: string) => void;
}

export function NewTicketForm({ onBack, onCreated }: NewTicketFormProps) {
  const { t, language } = useLanguage();
  const form = useForm({
    keptAs: 'ticket',
    initial: { subject: '', body: '' },
    // What this returns reaches `after` as ticketId, so `after` can count on an id that isn't
    // empty.
    async save({ subject, body }) {
      const { ticketId } = await api.support.create({
        subject: subject.trim(),
        body: body.trim(),
        locale: language,
      });
      // Without an id, the ticket may not have arrived: the form keeps its text.
      return ticketId || refuse('support.submit_failed');
    },
    done: 'support.submitted_success',
    failed: 'support.submit_failed',
    after(ticketId) {
      form.restart(); // even if the page was left meanwhile, or the next ticket would start with this text
      onCreated(ticketId);
    },
  });
  // Blanks don't count: a body of three spaces trims to '', which leaves the submit button
  // disabled.
  const isComplete = form.values.subject.trim() && form.values.body.trim();

  return (
    <>
      <BackToTickets onClick={onBack} />
      <Card title={t('support.new_ticket')}>
        <Form onSubmit={form.submit}>
          <Field label={t('support.new_subject_label')}>
            <Input
              {...form.bind('subject')}
              placeholder={t('support.new_subject_placeholder')}
              maxLength={200}
              autoFocus
              readOnly={form.busy}
            />
          </Field>
          <Field label={t('support.new_body_label')}>
            <Textarea
              {...form.bind('body')}
              placeholder={t('support.new_body_placeholder')}
              rows={8}
              maxLength={MESSAGE_LENGTH}
              readOnly={form.busy}
            />
          </Field>
          <div className="flex justify-end gap-2">
            <Button
              onClick={() => {
                // Cancelling discards the draft before leaving. The back button above calls only
                // onBack, so the text isn't cleared there.
                form.restart();
                onBack();
              }}
            >
              {t('common.cancel')}
            </Button>
            <Button type="submit" variant="primary" disabled={!isComplete} busy={form.busy}>
              {t(form.busy ? 'support.submitting' : 'support.submit')}
            </Button>
          </div>
        </Form>
      </Card>
    </>
  );
}
