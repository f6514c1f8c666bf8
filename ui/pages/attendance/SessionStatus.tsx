import { useVerticalT } from '../../shell/contexts/language.tsx';
import { StatusBadge } from '../../shell/kit/index.ts';

export function SessionStatus({ isOpen }: { isOpen: boolean }) {
  const t = useVerticalT();
  return (
    <StatusBadge variant={isOpen ? 'success' : 'neutral'}>
      {t(isOpen ? 'attendance.live.open' : 'attendance.live.closed')}
    </StatusBadge>
  );
}
