/* The control service sends mails to families in the same brand: change these values there first. */

export const PRODUCT_NAME = 'Morvelo Pro';
/** The sender's name if the centre has none. */
export const MAKER_NAME = 'Morvelo';

export const BRAND_BLUE_LIGHT = '#487FFF';
export const BRAND_BLUE_DARK = '#2563eb';
export const PAGE_BG = '#f4f6fb';
export const CARD_BG = '#ffffff';
export const TEXT_PRIMARY = '#1f2937';
export const TEXT_MUTED = '#6b7280';
export const FOOTER_BG = '#f9fafb';
export const FOOTER_BORDER = '#eef0f4';
export const FONT_STACK =
  "-apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, 'Helvetica Neue', Arial, 'Noto Sans Arabic', Tahoma, sans-serif";

export const emailBrand = {
  PAGE_BG,
  BRAND_BLUE_DARK,
  BRAND_BLUE_LIGHT,
  TEXT_PRIMARY,
  TEXT_MUTED,
  FONT_STACK,
};
