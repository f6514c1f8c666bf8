import { Eye, EyeOff } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { IconButton } from '../../shell/kit/index.ts';

interface PasswordVisibilityToggleProps {
  shown: boolean;
  onChange: (shown: boolean) => void;
  tabIndex?: number;
}

export function PasswordVisibilityToggle({ shown, onChange, tabIndex }: PasswordVisibilityToggleProps) {
  const { t } = useLanguage();
  return (
    <IconButton
      icon={shown ? EyeOff : Eye}
      label={t(shown ? 'login.hide_password' : 'login.show_password')}
      size="sm"
      tabIndex={tabIndex}
      onClick={() => onChange(!shown)}
    />
  );
}
