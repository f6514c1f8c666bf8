/*
 * Asks for the reason of a rejection and sends it to the host, together with the state that the
 * user saw. The form object holds the text, checks it before saving and drives the dialog; after
 * success the parent gets the reason.
 */
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Field, FormDialog, Textarea } from '../../shell/kit/index.ts';
import { seenOf } from './decided.ts';
import { usePhoneToCall } from './phone-to-call.ts';

interface RejectDialogProps {
  request: ListedRequest;
  /**
   * Gets the reason trimmed, just as the host did, so that both have the same text.
   */
  onRejected: (reason: string) => void;
  onClose: () => void;
}

export function RejectDialog({ request, onRejected, onClose }: RejectDialogProps) {
  const t = useVerticalT();
  const phone = usePhoneToCall(request);
  const form = useForm({
    initial: { reason: '' },
    // False means no error. A reason of three spaces is trimmed to '', and so gives the key of the
    // message instead.
    rules: ({ reason }) => ({ reason: !reason.trim() && 'booking_requests.validation.reason_required' }),
    // The status and payment status go along so that a request changed meanwhile isn't rejected
    // unseen.
    save: ({ reason }) => api.bookingRequests.reject(request.id, reason.trim(), seenOf(request)),
    done: 'booking_requests.toast.rejected',
    failed: 'booking_requests.toast.reject_failed',
    close: onClose,
    after: (_, { reason }) => onRejected(reason.trim()),
  });
  return (
    <FormDialog
      form={form}
      dangerous
      title={t('booking_requests.reject_dialog.title')}
      description={t('booking_requests.reject_dialog.student_prefix', { name: request.studentName })}
      submitLabel={t('booking_requests.reject_dialog.submit')}
      busyLabel={t('booking_requests.reject_dialog.submitting')}
    >
      <Field
        label={t('booking_requests.reject_dialog.reason_label')}
        hint={t('booking_requests.reject_dialog.reason_hint', { phone })}
        required
      >
        <Textarea
          {...form.bind('reason')}
          rows={4}
          placeholder={t('booking_requests.reject_dialog.reason_placeholder')}
          autoFocus
        />
      </Field>
    </FormDialog>
  );
}
