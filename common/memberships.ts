import { now } from './clock.ts';

export const PAYMENT_METHODS = ['cash', 'vodafone_cash', 'instapay', 'bank_transfer', 'other'] as const;

/** Of a membership's notes and of the reason for cancelling it. */
export const NOTES_LENGTH = 500;

export const REFERENCE_LENGTH = 200;

/** So many, by name, can be picked from at once for a tier. */
export const STUDENTS_OFFERED = 500;

/** Its expiry has passed, though no rule may have ended it yet. */
export const isOverdue = ({ expiresAt }: { expiresAt: Date | null }) => !!expiresAt && expiresAt < now();
