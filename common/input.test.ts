import { expect, test } from 'vitest';
import { withoutUnseen } from './input.ts';

test('letters from a PDF become those that people type, and other signs stay', () => {
  expect(withoutUnseen('ﻋﻼﺀ ﺍﻟﺪﻳﻦ ﻣﹷﺤﻤﺪ ﷲ')).toBe('علاء الدين مَحمد الله');
  expect(withoutUnseen('H₂O x² ﷺ ﴿ ﴾')).toBe('H₂O x² ﷺ ﴿ ﴾');
});
