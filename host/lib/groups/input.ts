import type { Group } from '../../../db/schema/index.ts';
import { fieldsOf } from '../rows.ts';

const FIELDS = [
  'name',
  'capacity',
  'monthlyFeeEgp',
  'teacherId',
  'subjectId',
  'semesterId',
  'status',
  'gender',
  'scheduleJson',
  'deliveryMode',
  'meetingProvider',
  'meetingUrl',
  'meetingId',
  'meetingPassword',
  'autoAttendanceEnabled',
  'attendanceThresholdMinutes',
  'leadTimeOverrideMinutes',
  'hybridDaySettings',
  'branchId',
] as const;

export type GroupPatch = Partial<Pick<Group, (typeof FIELDS)[number]>>;
export type GroupInput = GroupPatch & Pick<Group, 'name'>;

const sentFields = (record: GroupPatch) => fieldsOf(record, FIELDS, { camelFirst: ['branchId'] });

/** Null clears a column. */
export const groupChanges = (patch: GroupPatch) => withNumbers(sentFields(patch));

/** Null means the column's default. */
export function groupValues(input: GroupInput) {
  const given = Object.entries(sentFields(input)).filter(([, value]) => value !== null);
  return withNumbers(Object.fromEntries(given)) as GroupInput;
}

const isBlank = (value: unknown) => value === null || value === '';

/** Numbers can be sent as texts. The database refuses those that aren't whole. */
function withNumbers(fields: GroupPatch): GroupPatch {
  const {
    capacity,
    attendanceThresholdMinutes: threshold,
    monthlyFeeEgp: fee,
    leadTimeOverrideMinutes: lead,
  } = fields;
  return {
    ...fields,
    ...(capacity !== undefined && { capacity: Number(capacity) }),
    ...(threshold !== undefined && { attendanceThresholdMinutes: Number(threshold) }),
    ...(fee !== undefined && { monthlyFeeEgp: isBlank(fee) ? null : Math.max(0, Number(fee) || 0) }),
    ...(lead !== undefined && { leadTimeOverrideMinutes: isBlank(lead) ? null : Number(lead) }),
  };
}
