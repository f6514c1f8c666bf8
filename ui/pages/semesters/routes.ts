import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/semesters', page: lazy(() => import('./SemestersPage.tsx')) },
  { path: '/semesters/archive', page: lazy(() => import('./SemestersArchivePage.tsx')) },
];
