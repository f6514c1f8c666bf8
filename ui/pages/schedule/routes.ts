import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute, Slots } from '../../shell/layout/domain.ts';
import { CallList } from './CallList.tsx';

export const routes: PageRoute[] = [
  { path: '/schedule', page: onDemand(() => import('./SchedulePage.tsx')), permission: 'schedule.view' },
];

export const slots: Slots = { CallList };
