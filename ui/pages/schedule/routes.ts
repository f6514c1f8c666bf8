import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/schedule', page: lazy(() => import('./SchedulePage.tsx')), permission: 'schedule.view' },
];
