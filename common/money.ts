/** To the piastre, halves upward. Add first and round the sum: rounded parts add up to something else. */
export const round2 = (pounds: number) => Math.round(pounds * 100) / 100;

/** The discount is rounded to whole pounds, halves upward, but is never more than the price, which has piastres. */
export function applyDiscount(price: number | string | null, percent: number | string | null) {
  const discountPercent = Math.min(100, Math.max(0, Number(percent) || 0));
  const originalEgp = Math.max(0, Number(price) || 0);
  // Multiply first: 50 × 0.57 gives 28.499…, and would be rounded down.
  const rounded = Math.round((originalEgp * discountPercent) / 100);
  const discountEgp = discountPercent === 100 ? originalEgp : Math.min(rounded, originalEgp);
  return { originalEgp, discountEgp, finalEgp: round2(originalEgp - discountEgp), discountPercent };
}

/** The amounts that are stored for a sale. Each unit is discounted and rounded, not the total. */
export function priceSale(listPrice: number | string, qty: number, percent = 0) {
  const { originalEgp, discountEgp, finalEgp } = applyDiscount(listPrice, percent);
  return {
    unitPrice: finalEgp.toFixed(2),
    total: (finalEgp * qty).toFixed(2),
    originalUnitPrice: discountEgp > 0 ? originalEgp.toFixed(2) : null,
    discountEgp: (discountEgp * qty).toFixed(2),
  };
}
