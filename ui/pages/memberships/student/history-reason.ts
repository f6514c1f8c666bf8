import type { Translate } from '../../../shell/contexts/language.tsx';
import { paymentMethodName } from './payment-method.ts';

/** Translates the reasons that the host stores in English. What staff typed stays as it is. */
export function describeReason(action: string, reason: string, t: Translate) {
  switch (action) {
    case 'paid':
      return reason.replace(/^([\d.]+) EGP · (\S+)/, (_, amount, method) =>
        t('memberships.history.reason.paid', { amount, method: paymentMethodName(method, t) ?? '' }),
      );
    case 'promoted_auto':
      return reason.replace(/^spend=([\d.]+) EGP · attendance=(\d+)$/, (_, spend, attendance) =>
        t('memberships.history.reason.promoted', { spend, attendance }),
      );
    case 'expired':
      return reason.replace(/^auto-expired on read .*/, t('memberships.history.reason.expired'));
    default:
      return reason.replace(/^bulk-assign(?=$|: )/, t('memberships.history.reason.bulk'));
  }
}
