import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';

/** Adds to equal names of subjects what tells them apart, such as the grade or the code. */
export function subjectsApart(groups: GroupWithRelations[]) {
  const all = new Map(groups.flatMap(({ subject }) => (subject ? [[subject.id, subject]] : [])));
  const told = new Map(namesApart([...all.values()]).map(subject => [subject.id, subject]));
  return groups.map(group => ({ ...group, subject: told.get(group.subject?.id ?? '') ?? null }));
}
