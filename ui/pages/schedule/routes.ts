import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/schedule', page: onDemand(() => import('./SchedulePage.tsx')), permission: 'schedule.view' },
];
