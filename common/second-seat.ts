import type { Group, Semester } from '../db/schema/academic.ts';
import { today } from './day.ts';

interface Term {
  semester?: Pick<Semester, 'startDate' | 'endDate'> | null;
}
type Place = Pick<Group, 'id' | 'subjectId'> & Term;

/** Whether a student who sits in `other` would get a second seat in the subject with one in `group`. */
export const isSecondSeat = (group: Place, other: Place) =>
  other.id !== group.id &&
  Boolean(other.subjectId) &&
  other.subjectId === group.subjectId &&
  runsBeside(group, other);

/** Whether a student who sits in `other` gets no seat in `group`: he sits there already, or would have a second one. */
export const isRival = (group: Place, other: Place) => other.id === group.id || isSecondSeat(group, other);

/** Before each term, students are booked for it while they still sit in the last one's groups. */
function runsBeside({ semester: term }: Term, { semester: other }: Term) {
  if (!other || other.endDate === term?.endDate) return true; // lessons often go on after a term's last day
  const lastsBeyond = (day: string) => other.endDate > day;
  return lastsBeyond(today()) && (!term || (lastsBeyond(term.startDate) && other.startDate < term.endDate));
}
