import { api } from '../../shell/data/api.ts';
import type { SetupStep } from './getting-started.ts';

interface SetupProgress {
  groupCount: number;
  done: Record<SetupStep, boolean>;
}

/** A step whose list can't be loaded counts as open. */
const orNone = <Row>(list: Promise<Row[]>) => list.catch((): Row[] => []);

export async function loadSetupProgress(): Promise<SetupProgress> {
  const [teachers, subjects, semesters, groups] = await Promise.all([
    orNone(api.teachers.list()),
    orNone(api.subjects.list()),
    orNone(api.semesters.list()),
    orNone(api.groups.list({ asShown: true })),
  ]);
  // With a group, the checklist isn't shown: a running centre needn't wait for its long lists.
  const [enrolments, sessions] = await Promise.all(
    groups.length
      ? [[], []]
      : [orNone(api.subscriptions.listRecent({ limit: 1 })), orNone(api.attendance.listSessions())],
  );
  return {
    groupCount: groups.length,
    done: {
      teacher: teachers.length > 0,
      subject: subjects.some(subject => subject.assignedTeachers.length > 0),
      semester: semesters.length > 0,
      group: groups.length > 0,
      enroll: enrolments.length > 0,
      attendance: sessions.length > 0,
    },
  };
}
