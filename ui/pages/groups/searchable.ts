import type { GroupWithRelations } from '../../../host/handlers/groups.ts';

/** One text, so that a search may run from one name into the next. */
export const namesOf = ({ name, subject, teacher, semester }: GroupWithRelations) =>
  [name, subject?.name, teacher?.name, semester?.name].join(' ');
