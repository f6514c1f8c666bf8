import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/students', page: lazy(() => import('./StudentsPage.tsx')) },
  { path: '/students/:id', page: lazy(() => import('./StudentProfilePage.tsx')) },
];
