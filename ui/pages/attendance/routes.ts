import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/attendance', page: onDemand(() => import('./AttendancePage.tsx')) },
  { path: '/attendance/archive', page: onDemand(() => import('./AttendanceArchivePage.tsx')) },
];
