/** The link with which a family cancels its booking, on the public web application at `base`. */
export const cancelLink = (base: string, token: string, slug: string) =>
  `${base}/#/booking/cancel/${token}?slug=${encodeURIComponent(slug)}`;
