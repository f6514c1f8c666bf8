import { type KeyboardEvent, type MouseEvent, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { Input, type InputProps } from './input.tsx';
import { Note, onceReleased } from './typed-text.tsx';

export interface PasswordInputProps
  extends Omit<InputProps, 'type' | 'dir' | 'onKeyDown' | 'onKeyUp' | 'onClick' | 'onBlur'> {
  shown: boolean;
}

/** While the password is hidden, warns of Caps Lock, Arabic letters and spaces. */
export function PasswordInput({ shown, ...rest }: PasswordInputProps) {
  const { t } = useLanguage();
  const [isCapsLockOn, setCapsLockOn] = useState(false);
  const look = (event: KeyboardEvent | MouseEvent) => setCapsLockOn(event.getModifierState('CapsLock'));

  const unseen = [
    isCapsLockOn && t('common.secret_input.caps_lock'),
    /[\u0600-\u06FF]/.test(rest.value) && t('common.secret_input.arabic'),
    rest.value !== rest.value.trim() && t('common.secret_input.space'),
  ].filter(Boolean);

  return (
    <>
      <Input
        {...rest}
        type={shown ? 'text' : 'password'}
        dir="ltr"
        onKeyDown={look}
        onKeyUp={look}
        onClick={look}
        onBlur={() => onceReleased(() => setCapsLockOn(false))}
      />
      {!shown && unseen.length > 0 && (
        <Note>
          <span className="text-warning-ink">{unseen.join(' · ')}</span>
        </Note>
      )}
    </>
  );
}
