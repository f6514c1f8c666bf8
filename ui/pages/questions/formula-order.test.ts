import { expect, test } from 'vitest';
import { withFormulasInOrder } from './formula-order.ts';

/** Each mark is written as "|". */
test.each([
  'أوجد س إذا كان |3 + 2x = 7 ؟',
  'الحل: |(x + 2)(x − 3).',
  'شحنة Na⁺| أو Cl⁻| و |10⁻¹⁹ كولوم',
  'إذا كان س = 3،|2x + س = 7، و |3 + 2ⁿ = 7',
  'f(x) = 3 − x دالة',
  'ص = 2³ + س',
  'كلمة "clever" = ذكي، و 3 books كتب',
  'كتلة |5 g NaOH بالجرام',
  'السؤال 2) x + 1 = 3 و - |2x - والكمية ب3x',
  'قيمة $3 + 2x$ هي |2x',
  '3 + 2x = 7 عندما\n3 + 2x = 9',
])('%s', marked => {
  const [text, expected] = [marked.replaceAll('|', ''), marked.replaceAll('|', '\u200E')];
  expect(withFormulasInOrder(text)).toBe(expected);
  expect(withFormulasInOrder(expected)).toBe(expected);
});

test('the signs of an absolute value stay on both sides', () => {
  expect(withFormulasInOrder('أوجد |x| ؟')).toBe('أوجد \u200E|x|\u200E ؟');
});

test('what was typed before counts, if it is on the same line', () => {
  const ordered = ['أوجد ', 'أوجد\n', 'Find ', 'ب'].map(typed => withFormulasInOrder('2x + 3', typed));
  expect(ordered).toEqual(['\u200E2x + 3', '2x + 3', '2x + 3', '2x + 3']);
});
