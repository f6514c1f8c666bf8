import type { GroupWithRelations } from '../../../host/handlers/groups.ts';

/** Joined, so that a search can match the end of one name and the beginning of the next. */
export const namesOf = ({ name, subject, teacher, semester }: GroupWithRelations) =>
  [name, subject?.name, teacher?.name, semester?.name].join('\n');
