/*
 * Pins the text color around the turning point, between `#777777` and `#787878`, and for malformed
 * input.
 */
import { expect, test } from 'vitest';
import { readableTextColor } from './color-contrast.ts';

test.each(['#000', '#777777', '#7c3aed', 'gold', '#ffff', '##ffffff', ''])('white stands on "%s"', color => {
  expect(readableTextColor(color)).toBe('#ffffff');
});

// An alpha pair is ignored, and the hash is optional.
test.each(['#fff', '#787878', ' #CD7F32 ', '#ffd70000', '10b981'])('dark stands on "%s"', color => {
  expect(readableTextColor(color)).toBe('#0b0c10');
});
