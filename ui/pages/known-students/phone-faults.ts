import type { CenterSettings } from '../../../common/centre-settings.ts';
import { digitsOnly, isValidPhone } from '../../../common/phone.ts';
import type { Translate } from '../../shell/contexts/language.tsx';
import type { Message } from '../../shell/data/errors.ts';

export type PhoneLimits = Pick<CenterSettings, 'phoneMinLength' | 'phoneMaxLength'>;

/** What is wrong with the phones of a student who is being registered, wherever that is. */
export const phoneFaults = (
  { phone, parentPhone }: { phone: string; parentPhone: string },
  limits: PhoneLimits,
  t: Translate,
) => ({
  phone: phoneFault(phone, t('students.validation.label_student_phone'), limits),
  parentPhone: phoneFault(parentPhone, t('students.validation.label_parent_phone'), limits),
});

/** The centre's limits count the country code too. */
function phoneFault(phone: string, label: string, limits: PhoneLimits): Message | false {
  const { phoneMinLength: min, phoneMaxLength: max } = limits;
  if (!phone.trim()) return false;
  if (!isValidPhone(phone)) return { key: 'common.err_phone_invalid_for', params: { label } };
  const { length } = digitsOnly(phone);
  if (length < min) return { key: 'students.validation.phone_min', params: { label, min } };
  return length > max && { key: 'students.validation.phone_max', params: { label, max } };
}
