import { expect, test } from 'vitest';
import { applyDiscount } from './money.ts';

test.each([
  [25, 10, 3, 22],
  [4, 10, 0, 4],
  [50, 57, 29, 21],
  ['45.10', 10, 5, 40.1],
  [12.5, 100, 12.5, 0],
  [12.25, 100, 12.25, 0],
  [12.75, 99, 12.75, 0],
  [80, 150, 80, 0],
  [80, 'half', 0, 80],
  [-5, 10, 0, 0],
])('%s at %s percent: %s off, %s to pay', (price, percent, discountEgp, finalEgp) => {
  expect(applyDiscount(price, percent)).toMatchObject({ discountEgp, finalEgp });
});
