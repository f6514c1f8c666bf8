/*
 * Registers the settings page, whose code is imported only on demand.
 */
import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/settings', page: onDemand(() => import('./SettingsPage.tsx')) },
];
