import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/family.ts';

export const routes: PageRoute[] = [
  { path: '/academic-structure', page: lazy(() => import('./AcademicStructurePage.tsx')) },
];
