import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';

/** Adds the grade to the names of subjects that several grades have. */
export function subjectsApart(groups: GroupWithRelations[]) {
  const all = new Map(groups.flatMap(({ subject }) => (subject ? [[subject.id, subject]] : [])));
  const told = new Map(namesApart([...all.values()]).map(subject => [subject.id, subject]));
  return groups.map(group => ({ ...group, subject: told.get(group.subject?.id ?? '') ?? null }));
}
