/*
 * Lets the user confirm or reject the payment of one request, with a note if wanted. Both buttons
 * run the same action with another status, and it sends the note along with the state that the
 * user saw. If the host reports that the reference was already used for a confirmed payment, the
 * user is asked first, and a yes leads to the same call without the request to be asked.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { withAnswers } from '../../shell/data/answers.ts';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { Button, Field, FormDialog, Textarea, useConfirm } from '../../shell/kit/index.ts';
import { PaymentBadge } from './badges.tsx';
import { seenOf } from './decided.ts';
import { amountOf } from './payment.ts';
import { usePhoneToCall } from './phone-to-call.ts';

/**
 * Also the end of the key for the message on success, so a further status needs a text of its own
 * there.
 */
type PaymentReview = 'confirmed' | 'rejected';

/** Another request whose payment was confirmed with the same reference. */
interface ConfirmedTransfer {
  name: string;
  createdAt: Date;
}

interface PaymentDialogProps {
  request: ListedRequest;
  onViewProof: () => void;
  onSaved: () => void;
  onClose: () => void;
}

export function PaymentDialog({ request, onViewProof, onSaved, onClose }: PaymentDialogProps) {
  const t = useVerticalT();
  const confirm = useConfirm();
  const phone = usePhoneToCall(request);
  // Undefined means that nothing was typed yet, so the stored note is shown. An emptied field is
  // '' and stays empty, since `??` replaces only null and undefined.
  const [typed, setTyped] = useState<string>();
  const note = typed ?? request.paymentNote ?? '';
  // The first call carries `transfer: 'ask'`. Only the code TRANSFER_UNCONFIRMED leads to a
  // question; for others the handler gives undefined, so there is no answer to try again with. A
  // note of mere spaces is sent as undefined.
  const reviewPayment = useAction(
    (status: PaymentReview) =>
      withAnswers(
        ({ transfer }: { transfer?: 'ask' }) =>
          api.bookingRequests.updatePayment(
            request.id,
            status,
            note.trim() || undefined,
            seenOf(request),
            transfer,
          ),
        { transfer: 'ask' },
        ({ code, details }) =>
          code === 'TRANSFER_UNCONFIRMED' ? askAboutTransfer(details as ConfirmedTransfer) : undefined,
      ),
    {
      // The second argument is the status that the action was called with: 'rejected' gives
      // `payment_rejected`.
      done: (_, status) => `booking_requests.toast.payment_${status}`,
      failed: 'booking_requests.toast.payment_failed',
      close: onClose,
      after: onSaved,
    },
  );

  async function askAboutTransfer({ name, createdAt }: ConfirmedTransfer) {
    const isAnother = await confirm({
      title: t('booking_requests.used_transfer.title', { name: isolated(name) }),
      body: t('booking_requests.used_transfer.body', {
        date: isolated(formatInstant(createdAt, 'MMM dd, yyyy')),
      }),
      confirmText: t('booking_requests.used_transfer.confirm_btn'),
      staysOpen: true,
    });
    // The two results differ: an object whose `transfer` is undefined is an answer and drops the
    // 'ask', while plain undefined means that the user declined.
    return isAnother ? { transfer: undefined } : undefined;
  }

  // Submitting the form confirms the payment, and rejecting has a button of its own. Both share
  // one busy state, so neither can start while the other runs. The stored note appears above the
  // field only once the typed text differs from it, so that it stays readable while being
  // replaced.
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
      <Field
        label={t('booking_requests.payment_dialog.note_label')}
        hint={t('booking_requests.payment_dialog.reject_hint', { phone })}
      >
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
