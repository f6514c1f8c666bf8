import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [{ path: '/settings', page: lazy(() => import('./SettingsPage.tsx')) }];
