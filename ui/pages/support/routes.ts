import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute, Slots } from '../../shell/layout/domain.ts';
import { SupportButton } from './SupportButton.tsx';

export const routes: PageRoute[] = [{ path: '/support', page: onDemand(() => import('./SupportPage.tsx')) }];

export const slots: Slots = { SupportButton };
