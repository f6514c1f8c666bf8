import { useState } from 'react';
import { meantDomain } from '../../../common/email.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { Input, type InputProps, Note, onceReleased } from '../../shell/kit/index.ts';

/** Says so if nobody gets mail at the address. It can be saved all the same. */
export function FamilyEmailInput({ value, onChange, ...rest }: Omit<InputProps, 'type' | 'onBlur'>) {
  const { t } = useLanguage();
  const [isTyping, setTyping] = useState(false);
  const domain = isTyping ? undefined : meantDomain(value);
  return (
    <>
      <Input
        {...rest}
        type="email"
        value={value}
        onChange={typed => {
          setTyping(true);
          onChange(typed);
        }}
        onBlur={() => onceReleased(() => setTyping(false))}
      />
      {domain && <Note>{t('students.form.parent_email_slip', { domain: isolated(domain) })}</Note>}
    </>
  );
}
