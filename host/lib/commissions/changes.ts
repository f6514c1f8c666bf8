import { now } from '../../../common/clock.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import { invalidValue } from '../input.ts';
import { refused } from '../reasons.ts';
import type { Step } from './audit.ts';
import { netOf } from './payments.ts';

export interface EntryPatch {
  adjustment?: number | string | null;
  notes?: string | null;
  paidMethod?: string | null;
  paidReference?: string | null;
  paid?: boolean;
}

type Changes = Partial<TeacherCommissionEntry>;

/** The texts of an entry, with their names in the history. */
const REMARKS = [
  ['notes', 'notes'],
  ['paidMethod', 'method'],
  ['paidReference', 'ref'],
] as const;

export function changesOf({ adjustment, notes, paidMethod, paidReference, paid }: EntryPatch): Changes {
  if (adjustment !== undefined && !Number.isFinite(Number(adjustment)))
    throw refused('invalid_value', 'Invalid adjustment');
  if (paid !== undefined && typeof paid !== 'boolean') throw invalidValue('paid must be true or false');
  return {
    notes,
    paidMethod,
    paidReference,
    ...(adjustment !== undefined && { adjustment: String(Number(adjustment)) }),
    ...(paid === true && { paidAt: now() }),
    ...(paid === false && { paidAt: null, paidMethod: null, paidReference: null }),
  };
}

interface Change {
  before: TeacherCommissionEntry;
  after: TeacherCommissionEntry;
  /** What was paid before; null if nothing was. */
  handedOver: number | null;
}

/** What the history says about a patch. */
export function stepsOf({ before, after, handedOver }: Change, patch: EntryPatch) {
  const steps: Step[] = [];
  if (patch.adjustment !== undefined && Number(after.adjustment) !== Number(before.adjustment)) {
    steps.push({ action: 'adjusted', beforeValue: before.adjustment, afterValue: after.adjustment });
  }
  const netAmount = netOf(after);
  const beforeValue = handedOver === null ? null : String(handedOver);
  // Marking a paid entry as paid again pays the rest.
  if (patch.paid && (handedOver === null || netAmount > handedOver))
    steps.push({ action: 'paid', beforeValue, afterValue: String(netAmount) });
  if (patch.paid === false && beforeValue !== null) steps.push({ action: 'unpaid', beforeValue });

  const sent = REMARKS.filter(([field]) => patch[field] !== undefined);
  if (sent.some(([field]) => patch[field] !== before[field])) {
    const detail = sent.map(([field, name]) => `${name}:${patch[field] ?? ''}`).join(' | ');
    steps.push({ action: 'notes_changed', detail });
  }
  return steps;
}
