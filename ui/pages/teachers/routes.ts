import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/teachers', page: lazy(() => import('./TeachersPage.tsx')) },
  { path: '/teachers/archive', page: lazy(() => import('./TeachersArchivePage.tsx')) },
  { path: '/teachers/:id', page: lazy(() => import('./TeacherProfilePage.tsx')) },
];
