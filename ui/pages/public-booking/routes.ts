import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/family.ts';

const form = lazy(() => import('./BookingFormPage.tsx'));
const cancel = lazy(() => import('./CancelBookingPage.tsx'));

/** Slug and group are there for the links of the public web app; an installation serves its own centre. */
export const routes: PageRoute[] = ['', '/:tenantSlug'].flatMap(centre => [
  { path: `${centre}/booking`, page: form, public: true },
  { path: `${centre}/booking/:groupId`, page: form, public: true },
  { path: `${centre}/booking/cancel/:token`, page: cancel, public: true },
]);
