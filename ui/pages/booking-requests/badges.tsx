/*
 * Turns the status of a request and of its payment into coloured badges. Payment values are first
 * put into one form by `payment.ts` and then looked up in the lists here.
 */
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { StatusBadge } from '../../shell/kit/index.ts';
import { methodOf, paymentStatusOf } from './payment.ts';

const REQUEST_TONES = {
  pending: 'warning',
  approved: 'success',
  rejected: 'destructive',
  cancelled: 'neutral',
} as const;
const METHODS = ['e_wallet', 'booking_code', 'cash', 'none'] as const;
/**
 * The first entry is also the fallback for an unknown status, so its place matters.
 */
const PAYMENT_STATES = [
  ['pending', 'neutral'],
  ['confirmed', 'success'],
  ['submitted', 'warning'],
  ['rejected', 'destructive'],
  ['not_required', 'neutral'],
] as const;

export function RequestStatusBadge({ status }: Pick<ListedRequest, 'status'>) {
  const { t } = useLanguage();
  return <StatusBadge variant={REQUEST_TONES[status]}>{t(`booking_requests.status.${status}`)}</StatusBadge>;
}

/** Method and status come from outside, and may be unknown. */
export function PaymentBadge({ request }: { request: ListedRequest }) {
  const { t } = useLanguage();
  // Undefined for an unknown method, which is then shown as it was sent, or as a dash if empty.
  const method = METHODS.find(known => known === methodOf(request));
  const [status, tone] =
    PAYMENT_STATES.find(([known]) => known === paymentStatusOf(request)) ?? PAYMENT_STATES[0];
  return (
    <div className="flex flex-wrap items-center gap-x-2">
      {method ? t(`booking_requests.payment.${method}`) : request.paymentMethod || '—'}
      <StatusBadge variant={tone}>{t(`booking_requests.payment_status.${status}`)}</StatusBadge>
    </div>
  );
}
