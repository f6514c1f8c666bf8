import { Image } from 'lucide-react';
import { useState } from 'react';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Button, Field, FormDialog, Textarea } from '../../shell/kit/index.ts';
import { PaymentBadge } from './badges.tsx';
import { seenOf } from './decided.ts';
import { amountOf } from './payment.ts';

interface PaymentDialogProps {
  request: ListedRequest;
  onViewProof: () => void;
  onSaved: () => void;
  onClose: () => void;
}

export function PaymentDialog({ request, onViewProof, onSaved, onClose }: PaymentDialogProps) {
  const { t } = useLanguage();
  const [typed, setTyped] = useState<string>();
  const note = typed ?? request.paymentNote ?? '';
  const reviewPayment = useAction(
    (status: 'confirmed' | 'rejected') =>
      api.bookingRequests.updatePayment(request.id, status, note.trim() || undefined, seenOf(request)),
    {
      done: (_, status) => `booking_requests.toast.payment_${status}`,
      failed: 'booking_requests.toast.payment_failed',
      close: onClose,
      after: onSaved,
    },
  );

  return (
    <FormDialog
      form={{ submit: () => reviewPayment('confirmed'), close: onClose, busy: reviewPayment.busy }}
      title={t('booking_requests.payment_dialog.title')}
      description={t('booking_requests.reject_dialog.student_prefix', { name: request.studentName })}
      submitLabel={t('booking_requests.payment_dialog.submit')}
      busyLabel={t('booking_requests.payment_dialog.submitting')}
      actions={
        <Button
          className="enabled:text-danger-ink"
          disabled={reviewPayment.busy}
          onClick={() => reviewPayment('rejected')}
        >
          {t('booking_requests.payment_dialog.reject_btn')}
        </Button>
      }
    >
      <div className="well flex items-center justify-between gap-3">
        <div className="min-w-0 break-words">
          <PaymentBadge request={request} />
          <p>{t('booking_requests.payment_dialog.amount_label', { amount: isolated(amountOf(request)) })}</p>
          <p>
            {t('booking_requests.payment_dialog.reference_label', {
              ref: isolated(request.paymentReference || '—'),
            })}
          </p>
          {request.paymentNote && request.paymentNote !== note && (
            <p>{t('booking_requests.row.note_prefix', { note: isolated(request.paymentNote) })}</p>
          )}
        </div>
        {request.hasPaymentProof && (
          <Button icon={Image} onClick={onViewProof}>
            {t('booking_requests.payment_dialog.view_proof')}
          </Button>
        )}
      </div>
      <Field label={t('booking_requests.payment_dialog.note_label')}>
        <Textarea
          value={note}
          onChange={setTyped}
          rows={3}
          placeholder={t('booking_requests.payment_dialog.note_placeholder')}
        />
      </Field>
    </FormDialog>
  );
}
