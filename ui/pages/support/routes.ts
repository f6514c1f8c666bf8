import { lazy } from 'react';
import type { PageRoute, Slots } from '../../shell/layout/domain.ts';
import { SupportButton } from './SupportButton.tsx';

export const routes: PageRoute[] = [{ path: '/support', page: lazy(() => import('./SupportPage.tsx')) }];

export const slots: Slots = { SupportButton };
