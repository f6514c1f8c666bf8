/** To the piastre, halves upward. Sums are added unrounded, and rounded once. */
export const round2 = (pounds: number) => Math.round(pounds * 100) / 100;

/** A discount is whole pounds, halves upward, while a price keeps its piastres: so the price is its limit. */
export function applyDiscount(price: number | string | null, percent: number | string | null) {
  const discountPercent = Math.min(100, Math.max(0, Number(percent) || 0));
  const originalEgp = Math.max(0, Number(price) || 0);
  // Multiplied first: 50 × 0.57 is a hair under 28.5.
  const rounded = Math.round((originalEgp * discountPercent) / 100);
  const discountEgp = discountPercent === 100 ? originalEgp : Math.min(rounded, originalEgp);
  return { originalEgp, discountEgp, finalEgp: round2(originalEgp - discountEgp), discountPercent };
}

/** The amounts of a sale as they are stored. The discount is taken off each unit, not off the total. */
export function priceSale(listPrice: number | string, qty: number, percent = 0) {
  const { originalEgp, discountEgp, finalEgp } = applyDiscount(listPrice, percent);
  return {
    unitPrice: finalEgp.toFixed(2),
    total: (finalEgp * qty).toFixed(2),
    originalUnitPrice: discountEgp > 0 ? originalEgp.toFixed(2) : null,
    discountEgp: (discountEgp * qty).toFixed(2),
  };
}
