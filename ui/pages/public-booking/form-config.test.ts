import { expect, test } from 'vitest';
import { type FormField, resolveFieldOptions } from './form-config.ts';

test('every option can be chosen, whatever staff have made of its value', () => {
  const field = {
    type: 'select',
    options: [
      { label: 'Mother', labelAr: 'الأم', value: 'opt_1' },
      { label: 'Father', labelAr: 'الأب', value: ' ' },
      { label: 'Uncle', labelAr: 'الخال', value: 'opt_1' },
      { labelAr: 'الجدة' },
    ],
  } as FormField;
  expect(resolveFieldOptions(field, { grades: [], subjects: [] }, 'ar')).toEqual([
    { label: 'الأم', value: 'opt_1' },
    { label: 'الأب', value: 'Father' },
    { label: 'الخال', value: 'Uncle' },
    { label: 'الجدة', value: 'الجدة' },
  ]);
});
