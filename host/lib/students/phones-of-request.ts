import { missingPhones, numbersOf, type Phones } from '../../../common/phone.ts';

/**
 * The phones that a student's record takes from a request, once staff have said that it is his: he is called and told
 * of changes only at those of the record.
 */
export const phonesToTake = (student: Phones, request: Phones, isAcademic: boolean) =>
  isAcademic ? phonesOfAdult(student, request) : missingPhones(student, request);

/**
 * University students book for themselves, and many type their own phone into the parent's field, since the form only
 * demands that one. A second phone in the record is a parent's.
 */
function phonesOfAdult(student: Phones, request: Phones): Phones {
  const stored = new Set(numbersOf(student));
  const bringsNew = (phones: Phones) => numbersOf(phones).some(number => !stored.has(number));
  const { phone, parentPhone } = request;
  const taken = stored.size > 1 ? { phone: phone || parentPhone } : { phone, parentPhone };
  return bringsNew(taken) ? taken : {};
}
