/*
 * Maps the two subject paths to their pages, whose modules are imported on demand.
 */
import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/subjects', page: onDemand(() => import('./SubjectsPage.tsx')) },
  { path: '/subjects/archive', page: onDemand(() => import('./SubjectsArchivePage.tsx')) },
];
