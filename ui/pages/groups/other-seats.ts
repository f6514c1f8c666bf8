import type { GroupWithRelations as Group } from '../../../host/handlers/groups.ts';
import { listNames } from '../../shell/display/format.ts';
import { withBranch } from '../../shell/display/tell-apart.ts';
import { mayCoincide } from './form/checks.ts';

/**
 * The names of the other groups of the subject in which a student sits, by the ids of all his groups. Those of another
 * term don't count: before each term, students are booked for it while they still sit in the last one's groups.
 */
export const otherSeats = (group: Group, groups: Group[], groupIds: string[] = []) =>
  listNames(
    groups
      .filter(
        ({ id, subjectId, semester }) =>
          id !== group.id &&
          groupIds.includes(id) &&
          subjectId &&
          subjectId === group.subjectId &&
          mayCoincide(semester, group.semester),
      )
      .map(other => withBranch(other).name),
  );
