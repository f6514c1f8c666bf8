import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { namesById } from '../../shell/display/tell-apart.ts';

/** Adds to equal names of subjects what tells them apart, such as the grade or the code. */
export function subjectsApart(groups: GroupWithRelations[]) {
  const names = namesById(groups.flatMap(({ subject }) => subject ?? []));
  return groups.map(({ subject, ...group }) => ({
    ...group,
    subject: subject && { ...subject, name: names.get(subject.id) ?? subject.name },
  }));
}
