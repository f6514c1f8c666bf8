/* What the import asks of a cell: checked in the preview, and again by the host. */

export const PHONE_RE = /^\+?[0-9\s\-()]{7,20}$/;

export const isPercentage = (text: string) => Number(text) >= 0 && Number(text) <= 100;
export const isCapacity = (text: string) => Number.isInteger(Number(text)) && Number(text) >= 1;

export const COMMISSION_TYPES = ['none', 'percent', 'fixed_per_lesson'] as const;
export const TEACHER_GENDERS = ['male', 'female'] as const;
export const GROUP_GENDERS = ['male', 'female', 'mixed'] as const;
export const SUBJECT_STATUSES = ['active', 'inactive', 'archived'] as const;
export const GROUP_STATUSES = ['active', 'inactive'] as const;

/** The choice that a text names, in whatever letter case. */
export const choiceOf = <T extends string>(choices: readonly T[], text: string) =>
  choices.find(choice => choice.toLowerCase() === text.toLowerCase());
