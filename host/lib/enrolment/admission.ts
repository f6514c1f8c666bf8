import { singleGender, takesGender } from '../../../common/gender.ts';
import { groupState, hasSeat } from '../../../common/group-state.ts';
import type { Group, Student } from '../../../db/schema/index.ts';
import { codedError, type Reason, refused } from '../reasons.ts';
import type { Seating } from './seats.ts';

/* Checks whether staff may enrol or transfer a student. Priority seats don't count: they are for families' bookings. */

/** A booking of the last seat makes a group inactive too. */
const whyInactive = (group: Group, occupancyCount: number) =>
  groupState({ ...group, occupancyCount }) === 'full' ? 'group_full' : 'group_takes_nobody';

export function admitStudent(student: Student | undefined, { group, taken, isSeated }: Seating) {
  if (!group) throw refused('group_not_found', 'Group not found');
  if (!student) throw refused('student_not_found', 'Student not found');
  if (isSeated) throw refused('student_already_enrolled', 'Student is already active in this group');
  if (group.status !== 'active') throw refused(whyInactive(group, taken), 'Group is not active');
  if (!takesGender(group, student.gender)) {
    const message = `Cannot enrol: this group is ${group.gender}-only and the student is ${student.gender}.`;
    throw Object.assign(codedError('GROUP_GENDER_MISMATCH', message), {
      reason: 'gender_can_be_changed' satisfies Reason,
    });
  }
  if (!hasSeat(group.capacity, taken)) throw codedError('GROUP_FULL', 'Group is full');
  return student;
}

/** Unlike `admitStudent`, this compares the genders of the two groups, and takes a capacity of 0 as full. */
export function admitTransfer(source: Pick<Group, 'gender'> | null, { group, taken, isSeated }: Seating) {
  if (!group) throw refused('group_not_found', 'Target group not found');
  if (group.status !== 'active') throw refused(whyInactive(group, taken), 'Target group is not active');
  const [from, to] = [singleGender(source), singleGender(group)];
  if (from && to && from !== to) {
    throw refused(
      'no_transfer_between_genders',
      `Cannot transfer: source group is ${from}-only, target is ${to}-only.`,
    );
  }
  if (taken >= group.capacity) throw refused('group_full', 'Target group is full');
  if (isSeated) throw refused('student_already_enrolled', 'Student is already active in the target group');
}
