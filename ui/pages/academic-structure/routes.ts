import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/academic-structure', page: lazy(() => import('./AcademicStructurePage.tsx')) },
];
