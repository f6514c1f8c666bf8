/* Families get mails from the control service too, in the same brand: these values change there first. */

export const PRODUCT_NAME = 'Morvelo Pro';
/** Who a mail is from when the centre has no name. */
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
