import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/family.ts';

export const routes: PageRoute[] = [{ path: '/inventory', page: lazy(() => import('./InventoryPage.tsx')) }];
