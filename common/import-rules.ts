import { fold } from './search.ts';

/* The rules for imported cells. The preview checks them, and the host again. */

export const PHONE_RE = /^\+?[0-9\s\-()]{7,20}$/;

export const isPercentage = (text: string) => Number(text) >= 0 && Number(text) <= 100;
export const isCapacity = (text: string) => Number.isInteger(Number(text)) && Number(text) >= 1;

export const COMMISSION_TYPES = ['none', 'percent', 'fixed_per_lesson'] as const;
export const TEACHER_GENDERS = ['male', 'female'] as const;
export const GROUP_GENDERS = ['male', 'female', 'mixed'] as const;
export const SUBJECT_STATUSES = ['active', 'inactive', 'archived'] as const;
export const GROUP_STATUSES = ['active', 'inactive'] as const;

/** Translates the words of a cell with a few allowed values. Other texts stay as they are. */
export function valueReader(valueMap: Record<string, string>) {
  const values = new Map(Object.entries(valueMap).map(([word, value]) => [fold(word), value]));
  return (text: string) => values.get(fold(text)) ?? text;
}

export const choiceOf = <T extends string>(choices: readonly T[], text: string) =>
  choices.find(choice => choice.toLowerCase() === text.toLowerCase());
