/** The family's way to the cancel page of the public web app at `base`. */
export const cancelLink = (base: string, token: string, slug: string) =>
  `${base}/#/booking/cancel/${token}?slug=${encodeURIComponent(slug)}`;
