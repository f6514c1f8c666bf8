import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

const form = onDemand(() => import('./BookingFormPage.tsx'));
const cancel = onDemand(() => import('./CancelBookingPage.tsx'));

/** Links of the public web application contain the slug and the group. Both are ignored here. */
export const routes: PageRoute[] = ['', '/:tenantSlug'].flatMap(centre => [
  { path: `${centre}/booking`, page: form, public: true },
  { path: `${centre}/booking/:groupId`, page: form, public: true },
  { path: `${centre}/booking/cancel/:token`, page: cancel, public: true },
]);
