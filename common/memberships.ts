export const PAYMENT_METHODS = ['cash', 'vodafone_cash', 'instapay', 'bank_transfer', 'other'] as const;

/** Of a membership's notes and of the reason for cancelling it. */
export const NOTES_LENGTH = 500;
