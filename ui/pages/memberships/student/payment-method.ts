import { PAYMENT_METHODS } from '../../../../common/memberships.ts';
import type { Translate } from '../../../shell/contexts/language.tsx';

export function paymentMethodName(paymentMethod: string | null, t: Translate) {
  const method = PAYMENT_METHODS.find(known => known === paymentMethod);
  return method ? t(`memberships.method.${method}`) : paymentMethod;
}
