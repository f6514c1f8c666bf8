import { codedError, refused } from '../reasons.ts';

export type Amount = number | string | null | undefined;

export const isAbsent = (value: Amount) => value === undefined || value === null || value === '';

/** 12.5 becomes "12.50", as amounts are stored. */
export function toNumeric(value: Amount) {
  const pounds = Number(value ?? 0);
  if (!Number.isFinite(pounds) || pounds < 0) {
    throw codedError('PRICE_INVALID', 'Price must be a non-negative number');
  }
  return pounds.toFixed(2);
}

function toInt(value: Amount) {
  const units = Number(value ?? 0);
  if (!Number.isInteger(units)) throw refused('quantity_not_whole', 'Quantity must be a whole number');
  return units;
}

/** For units that are sold, received or written off. */
export function toQuantity(value: Amount) {
  const units = toInt(value);
  if (units <= 0) throw refused('quantity_not_positive', 'Quantity must be greater than zero');
  return units;
}

/** For an opening stock or an alert level. */
export function toStockLevel(value: Amount) {
  const units = toInt(value);
  if (units < 0) throw refused('quantity_negative', 'Quantity cannot be negative');
  return units;
}
