/*
 * Builds the public application's addresses for a centre's slug, all on one configured base. The
 * routes stand behind "#", so browsers don't send them, or the door's query, to the server.
 */
import { cancelLink } from '../../../common/cancel-link.ts';
import { addresses } from '../data/addresses.ts';

const publicAppBaseUrl = addresses.PUBLIC_APP_BASE_URL;

export const bookingPageUrl = (slug: string) => `${publicAppBaseUrl}/#/${slug}/booking`;
export const attendPageUrl = (slug: string) => `${publicAppBaseUrl}/#/${slug}/attend`;

export const doorDisplayUrl = (slug: string, sessionId: string, doorToken?: string | null) =>
  `${publicAppBaseUrl}/#/${slug}/door?s=${encodeURIComponent(sessionId)}` +
  (doorToken ? `&t=${encodeURIComponent(doorToken)}` : '');

export const cancelBookingUrl = (token: string, slug: string) => cancelLink(publicAppBaseUrl, token, slug);
