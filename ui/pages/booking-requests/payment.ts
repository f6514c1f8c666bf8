/*
 * Reads the payment values of a request in one agreed form, so that badges, buttons and the
 * approval rule judge them alike.
 */
import type { CenterSettings } from '../../../common/centre-settings.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';

type Payment = Pick<ListedRequest, 'paymentMethod' | 'paymentStatus'>;

/** Older requests call the e-wallet by a provider's name. */
export const methodOf = ({ paymentMethod }: Payment) =>
  (paymentMethod ?? '').toLowerCase().replace(/^vodafone_cash$/, 'e_wallet');

export const paymentStatusOf = ({ paymentStatus }: Payment) => (paymentStatus || 'pending').toLowerCase();

/**
 * The two settings default differently: a missing `paymentsEnabled` blocks nothing, but a missing
 * `paymentRequireConfirmation` counts as required.
 */
export const approvalBlockedByPayment = (request: Payment, settings: CenterSettings) =>
  settings.paymentsEnabled === true &&
  settings.paymentRequireConfirmation !== false &&
  methodOf(request) === 'e_wallet' &&
  paymentStatusOf(request) !== 'confirmed';

export const amountOf = ({ paymentAmount, paymentCurrency }: ListedRequest) =>
  paymentAmount ? `${paymentAmount} ${paymentCurrency ?? ''}`.trim() : '—';

/** Allows only images and https addresses, since the address comes from outside. */
export function displayableProofUrl(sent?: string | null) {
  // A missing address becomes '', which URL.parse can't read, so the result is null.
  const address = sent?.trim() ?? '';
  const isImage = /^data:image\/(png|jpe?g|webp|gif);base64,/i.test(address);
  return isImage || URL.parse(address)?.protocol === 'https:' ? address : null;
}
