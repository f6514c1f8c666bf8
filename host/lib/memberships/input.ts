import { now } from '../../../common/clock.ts';
import { textOrNull } from '../../../common/input.ts';
import { PAYMENT_METHODS, REFERENCE_LENGTH } from '../../../common/memberships.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { asText } from '../input.ts';
import { refused } from '../reasons.ts';

type Numeric = number | string | null;
export type TierSettings = Omit<MembershipTier, 'id' | 'tenantId' | 'archived' | 'createdAt' | 'updatedAt'>;
export type TierInput = {
  [K in keyof TierSettings]?: number extends TierSettings[K] ? Numeric : TierSettings[K];
};

export interface PaymentInput {
  amountEgp?: Numeric;
  method?: string | null;
  reference?: string | null;
  paidAt?: Date | string | null;
}

/** Rounds a number. An empty text and null are 0; anything that is no number is undefined. */
function whole(value: unknown) {
  const isReadable = value === null || typeof value === 'number' || typeof value === 'string';
  return isReadable && Number.isFinite(Number(value)) ? Math.round(Number(value)) : undefined;
}

const count = (value: unknown) => Math.max(0, whole(value) ?? 0);
const percent = (value: unknown) => Math.min(100, count(value));
const countOrNull = (value: unknown) => (whole(value) === undefined ? null : count(value));
/** For prices, durations and thresholds: an empty field means none, which is not 0. */
const optionalCount = (value: unknown) => (value === null || value === '' ? null : countOrNull(value));

const oneOf = <T extends string>(choices: readonly T[], value: unknown) =>
  choices.find(choice => choice === String(value).toLowerCase());

export const cut = (text: string | null | undefined, length: number) =>
  text ? asText(text).slice(0, length) : null;

export function requireId(value: unknown, name: string) {
  const id = textOrNull(value);
  if (!id) throw refused('invalid_value', `${name} is required`);
  return id;
}

/** Only a tier that is bought has a price and a duration, and only an automatic one has thresholds. */
export function sanitizeTierInput(input: TierInput): TierSettings {
  const name = asText(input.name).trim();
  if (!name) throw refused('name_required', 'Tier name is required');
  const entryMode = oneOf(['auto', 'paid'], input.entryMode) ?? 'manual';
  const priorityBooking = input.priorityBooking === true;
  return {
    name,
    nameAr: textOrNull(input.nameAr),
    description: textOrNull(input.description),
    descriptionAr: textOrNull(input.descriptionAr),
    rank: whole(input.rank) ?? 1,
    color: cut(textOrNull(input.color), 16),
    icon: cut(textOrNull(input.icon), 32),
    entryMode,
    priceEgp: entryMode === 'paid' ? optionalCount(input.priceEgp) : null,
    durationDays: entryMode === 'paid' ? optionalCount(input.durationDays) : null,
    autoMinSpendEgp: entryMode === 'auto' ? optionalCount(input.autoMinSpendEgp) : null,
    autoMinAttendance: entryMode === 'auto' ? optionalCount(input.autoMinAttendance) : null,
    discountGroupsPercent: percent(input.discountGroupsPercent),
    discountProductsPercent: percent(input.discountProductsPercent),
    priorityBooking,
    priorityBookingExtraSeats: priorityBooking ? count(input.priorityBookingExtraSeats) : 0,
    freeLessonsPerMonth: count(input.freeLessonsPerMonth),
  };
}

export const readPayment = ({ amountEgp, method, reference, paidAt }: PaymentInput) => ({
  paidAmountEgp: countOrNull(amountEgp),
  paymentMethod: oneOf(PAYMENT_METHODS, method) ?? null,
  paymentReference: cut(reference, REFERENCE_LENGTH),
  paidAt: paidAt ? new Date(paidAt) : now(),
});
