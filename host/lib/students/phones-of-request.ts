import { normalizePhone, unlessPlaceholder } from '../../../common/phone.ts';
import type { Phones } from './match.ts';

/**
 * The phones that a student's record takes from a request, once staff have said that it is his: he is called and told
 * of changes only at those of the record.
 */
export const phonesToTake = (student: Phones, request: Phones, isAcademic: boolean) =>
  isAcademic ? phonesOfAdult(student, request) : missingPhones(student, request);

/** A stored parent's phone stays, since the request can name the other parent's. */
function missingPhones(student: Phones, request: Phones): Phones {
  const isMissing = (field: keyof Phones) =>
    !unlessPlaceholder(student[field]) && unlessPlaceholder(request[field]);
  return {
    ...(isMissing('phone') && { phone: request.phone }),
    ...(isMissing('parentPhone') && { parentPhone: request.parentPhone }),
  };
}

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

const numbersOf = ({ phone, parentPhone }: Phones) =>
  [phone, parentPhone]
    .map(typed => normalizePhone(unlessPlaceholder(typed)))
    .filter(number => number !== null);
