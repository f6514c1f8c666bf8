import { api } from '../../shell/data/api.ts';
import type { SetupStep } from './getting-started.ts';

interface SetupProgress {
  groupCount: number;
  done: Record<SetupStep, boolean>;
}

/** A step whose list can't be loaded counts as open. */
const orNone = <Row>(list: Promise<Row[]>) => list.catch((): Row[] => []);

/** The last two steps need a group, and with the first group the checklist disappears: so they are always open. */
export async function loadSetupProgress(): Promise<SetupProgress> {
  const [teachers, subjects, semesters, groups] = await Promise.all([
    orNone(api.teachers.list()),
    orNone(api.subjects.list()),
    orNone(api.semesters.list()),
    orNone(api.groups.list({ asShown: true })),
  ]);
  return {
    groupCount: groups.length,
    done: {
      teacher: teachers.length > 0,
      subject: subjects.some(subject => subject.assignedTeachers.length > 0),
      semester: semesters.length > 0,
      group: groups.length > 0,
      enroll: false,
      attendance: false,
    },
  };
}
