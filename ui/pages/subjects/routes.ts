import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/subjects', page: lazy(() => import('./SubjectsPage.tsx')) },
  { path: '/subjects/archive', page: lazy(() => import('./SubjectsArchivePage.tsx')) },
];
