const DARK = '#0b0c10';
const WHITE = '#ffffff';

/** Dark or white, whichever has more contrast. White if `color` is invalid. */
export function readableTextColor(color: string) {
  const typed = color.trim().replace(/^#/, '');
  const hex = typed.length === 3 ? typed.replace(/./g, '$&$&') : typed;
  if (!/^[\da-f]{6}([\da-f]{2})?$/i.test(hex)) return WHITE;
  const surface = luminance(hex) + 0.05;
  return 1.05 / surface >= surface / (luminance(DARK.slice(1)) + 0.05) ? WHITE : DARK;
}

/** Relative luminance as WCAG 2.0 defines it. */
function luminance(hex: string) {
  const linear = (at: number) => {
    const value = Number.parseInt(hex.slice(at, at + 2), 16) / 255;
    return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(0) + 0.7152 * linear(2) + 0.0722 * linear(4);
}
