import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/attendance', page: lazy(() => import('./AttendancePage.tsx')) },
  { path: '/attendance/archive', page: lazy(() => import('./AttendanceArchivePage.tsx')) },
];
