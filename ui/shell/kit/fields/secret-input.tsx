import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { IconButton } from '../button.tsx';
import { PasswordInput, type PasswordInputProps } from './password-input.tsx';

interface SecretInputProps extends Omit<PasswordInputProps, 'shown' | 'affix'> {
  /** For the eye button, instead of "Show" and "Hide". */
  showLabel?: string;
  hideLabel?: string;
}

/** A password, token or key: masked until the eye is pressed. */
export function SecretInput({ showLabel, hideLabel, ...rest }: SecretInputProps) {
  const { t } = useLanguage();
  const [shown, setShown] = useState(false);
  const eye = (
    <IconButton
      icon={shown ? EyeOff : Eye}
      label={shown ? (hideLabel ?? t('common.hide')) : (showLabel ?? t('common.show'))}
      size="sm"
      className="-me-2 flex-none"
      tabIndex={-1}
      onClick={() => setShown(!shown)}
    />
  );
  return <PasswordInput autoComplete="new-password" spellCheck={false} {...rest} shown={shown} affix={eye} />;
}
