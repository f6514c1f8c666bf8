import type { Parts } from '../display/tell-apart.ts';
import { orderBy } from './list.ts';

type Text = string | null;

interface Choosable {
  id: string;
  name: string;
  level?: Text;
  specialization?: Text;
  startDate?: Text;
  subject?: { name: string; level?: Text } | null;
  semester?: { name: string } | null;
  teacher?: { name: string } | null;
}

/** What a record can say of itself beside another of its name. */
export const partsOf = (record: Omit<Choosable, 'id' | 'name'>): Parts => [
  record.level ?? record.subject?.level,
  record.semester?.name,
  record.teacher?.name,
  record.subject?.name,
  record.specialization,
  record.startDate,
];

/** A record as a choice of a select. */
export const optionOf = (record: Choosable) => ({
  value: record.id,
  label: record.name,
  apart: partsOf(record),
});

/** The choices of a select: each record once, by name. */
export function optionsByName(records: readonly (Choosable | null)[]) {
  const known = new Map(records.flatMap(record => (record ? [[record.id, optionOf(record)]] : [])));
  return [...known.values()].sort(orderBy(({ label }) => label));
}

/** Choices that read as they are stored. */
export const plainOptions = (...values: string[]) => values.map(value => ({ value, label: value }));
