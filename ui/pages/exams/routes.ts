import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/exams', page: lazy(() => import('./ExamsPage.tsx')) },
  { path: '/exams/:id', page: lazy(() => import('./ExamBuilderPage.tsx')) },
];
