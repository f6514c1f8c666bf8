import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [{ path: '/inventory', page: lazy(() => import('./InventoryPage.tsx')) }];
