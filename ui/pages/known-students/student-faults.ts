import type { CenterSettings } from '../../../common/centre-settings.ts';
import { EMAIL_RE } from '../../../common/email.ts';
import { digitsOnly, normalizePhone } from '../../../common/phone.ts';
import type { Translate } from '../../shell/contexts/language.tsx';
import type { Message } from '../../shell/data/errors.ts';

type PhoneLimits = Pick<CenterSettings, 'phoneMinLength' | 'phoneMaxLength'>;

type Asked = Record<'fullName' | 'phone' | 'parentPhone' | 'email', string>;

/** For all forms that register students. */
export const studentFaults = (
  { fullName, phone, parentPhone, email }: Asked,
  limits: PhoneLimits,
  t: Translate,
) => ({
  fullName: !fullName.trim() && ('students.validation.name_required' as const),
  phone: phoneFault(phone, t('students.validation.label_student_phone'), limits),
  parentPhone: phoneFault(parentPhone, t('students.validation.label_parent_phone'), limits),
  email:
    email.trim() !== '' && !EMAIL_RE.test(email.trim()) && ('students.validation.email_invalid' as const),
});

/** The centre's limits count the country code, but not the zero that many type behind it. */
function phoneFault(phone: string, label: string, limits: PhoneLimits): Message | false {
  const { phoneMinLength: min, phoneMaxLength: max } = limits;
  if (!phone.trim()) return false;
  const number = normalizePhone(phone);
  if (!number) return { key: 'common.err_phone_invalid_for', params: { label } };
  const { length } = digitsOnly(number);
  if (length < min) return { key: 'students.validation.phone_min', params: { label, min } };
  return length > max && { key: 'students.validation.phone_max', params: { label, max } };
}
