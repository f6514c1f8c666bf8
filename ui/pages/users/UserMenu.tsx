import { Eye, KeyRound, Pencil, UserRoundCheck, UserRoundX } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import type { UserRecord } from '../../../host/handlers/users.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { Menu, MenuItem } from '../../shell/kit/index.ts';
import { useResetLink } from './reset-link.ts';
import { canManageRole } from './roles.ts';

interface UserMenuProps {
  user: UserRecord;
  onEdit: () => void;
  onChanged: (user: UserRecord) => void;
}

export function UserMenu({ user, onEdit, onChanged }: UserMenuProps) {
  const { t } = useLanguage();
  const navigate = useNavigate();
  const { id, role, isActive } = user;
  const locked = !canManageRole(useAuthz().role, role);

  const sendResetLink = useResetLink();
  const toggleActive = useAction(() => api.users.setActive(id, !isActive), {
    done: 'users.toast.status_updated',
    failed: 'users.toast.status_failed',
    after: onChanged,
  });

  return (
    <Menu>
      <MenuItem icon={Eye} onSelect={() => navigate(`/users/${id}`)}>
        {t('users.actions.view_profile')}
      </MenuItem>
      <MenuItem icon={Pencil} disabled={locked} onSelect={onEdit}>
        {t('users.actions.edit')}
      </MenuItem>
      <MenuItem icon={KeyRound} disabled={locked || sendResetLink.busy} onSelect={() => sendResetLink(user)}>
        {t('users.actions.send_reset')}
      </MenuItem>
      <MenuItem
        icon={isActive ? UserRoundX : UserRoundCheck}
        danger={isActive}
        disabled={locked || toggleActive.busy}
        onSelect={toggleActive}
      >
        {t(isActive ? 'users.actions.disable' : 'users.actions.enable')}
      </MenuItem>
    </Menu>
  );
}
