import type { StaffRole } from '../../../db/schema/auth.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { StatusBadge } from '../../shell/kit/index.ts';
import { roleName } from './roles.ts';

const ROLE_TONES = {
  super_admin: 'rose',
  admin: 'sky',
  moderator: 'lavender',
  teacher: 'mint',
  staff: 'neutral',
} as const;

export function RoleBadge({ role }: { role: StaffRole }) {
  const { t } = useLanguage();
  return <StatusBadge variant={ROLE_TONES[role]}>{roleName(role, t) || '—'}</StatusBadge>;
}

export function ActiveBadge({ active }: { active: boolean }) {
  const { t } = useLanguage();
  return (
    <StatusBadge variant={active ? 'success' : 'neutral'}>
      {t(active ? 'users.status.active' : 'users.status.disabled')}
    </StatusBadge>
  );
}
