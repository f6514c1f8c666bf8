import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { StatusBadge } from '../../shell/kit/index.ts';

export function SessionStatus({ session }: { session: SessionWithGroup }) {
  const t = useVerticalT();
  const isOpen = session.status === 'open';
  return (
    <StatusBadge variant={isOpen ? 'success' : 'neutral'}>
      {t(isOpen ? 'attendance.live.open' : 'attendance.live.closed')}
    </StatusBadge>
  );
}
