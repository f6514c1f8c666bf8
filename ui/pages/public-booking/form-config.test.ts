import { expect, test } from 'vitest';
import { type FormField, resolveFieldOptions } from './form-config.ts';

test('each option of a question has a value of its own, though two have the same price or label', () => {
  const options = [
    { label: 'Notes', labelAr: 'ملزمة الشرح', value: '50' },
    { label: 'Notes', labelAr: 'ملزمة المسائل', value: '50' },
    { label: 'Notes', labelAr: 'ملزمة المراجعة', value: '50' },
    { label: 'None', value: '' },
  ];
  const field: FormField = { id: 'a', type: 'select', label: '', labelAr: '', required: false, options };
  const resolved = resolveFieldOptions(field, { grades: [], subjects: [] }, 'ar');
  expect(resolved.map(({ value }) => value)).toEqual(['50', 'Notes', 'ملزمة المراجعة', 'None']);
});
