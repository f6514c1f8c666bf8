import { expect, test } from 'vitest';
import { studentFaults } from './student-faults.ts';

test('an Egyptian mobile has 12 digits, typed with its zero or without, or from a sheet', () => {
  const faultOf = (phone: string, limit: number) => {
    const limits = { phoneMinLength: limit, phoneMaxLength: limit };
    return studentFaults({ fullName: 'علي', phone, parentPhone: '', email: '' }, limits, key => key).phone;
  };
  for (const phone of ['+2001112345678', '+201112345678', '01112345678']) {
    expect(faultOf(phone, 12)).toBe(false);
    expect(faultOf(phone, 11)).toMatchObject({ key: 'students.validation.phone_max' });
  }
});
