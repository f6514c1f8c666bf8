import { isSecondSeat } from '../../../common/second-seat.ts';
import type { GroupWithRelations as Group } from '../../../host/handlers/groups.ts';
import { listNames } from '../../shell/display/format.ts';
import { type Known, withBranch } from '../../shell/display/tell-apart.ts';

export type NamedGroup = Pick<Group, 'name'> & Pick<Known, 'branch'>;

export const listGroups = (groups: NamedGroup[]) =>
  listNames(groups.map(({ name, branch }) => withBranch({ name, branch }).name));

/** The names of the other groups of the subject in which a student sits, by the ids of all his groups. */
export const otherSeats = (group: Group, groups: Group[], groupIds: string[] = []) =>
  listGroups(groups.filter(other => groupIds.includes(other.id) && isSecondSeat(group, other)));
