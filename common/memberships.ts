import { now } from './clock.ts';

export const PAYMENT_METHODS = ['cash', 'vodafone_cash', 'instapay', 'bank_transfer', 'other'] as const;

/** The limit for a membership's notes, and for the reason for cancelling it. */
export const NOTES_LENGTH = 500;

export const REFERENCE_LENGTH = 200;

/** How many students are listed in the dialog that gives a tier to several. */
export const STUDENTS_OFFERED = 500;

/** A membership can have expired and still be stored as active. */
export const isOverdue = ({ expiresAt }: { expiresAt: Date | null }) => !!expiresAt && expiresAt < now();
