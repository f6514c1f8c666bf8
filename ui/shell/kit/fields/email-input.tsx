import { useState } from 'react';
import { meantDomain } from '../../../../common/email.ts';
import { useLanguage } from '../../contexts/language.tsx';
import { isolated } from '../../display/format.ts';
import { Input, type InputProps } from './input.tsx';
import { Note, onceReleased } from './typed-text.tsx';

/**
 * "Did you mean gmail.com?", unless the address is the one from `before`. Also for the message after saving: whoever saves
 * from the field itself hasn't read its note.
 */
export function emailSlip(email: string | null, before?: string | null) {
  const domain = email === before ? undefined : meantDomain(email);
  return domain ? [{ key: 'common.email_slip', params: { domain: isolated(domain) } } as const] : [];
}

/** For addresses that are stored. Says so if nobody gets mail at one. It can be saved all the same. */
export function EmailInput({ value, onChange, ...rest }: Omit<InputProps, 'type' | 'onBlur'>) {
  const { t } = useLanguage();
  const [isTyping, setTyping] = useState(false);
  const [slip] = isTyping ? [] : emailSlip(value);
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
      {slip && <Note>{t(slip.key, slip.params)}</Note>}
    </>
  );
}
