/*
 * Holds what the catalogue and the archive share: the searched, filtered and paged list, and the
 * level filter that narrows it. The chosen level is state in here, whereas the status comes from
 * the caller.
 */
import { useState } from 'react';
import type { Grade } from '../../../db/schema/index.ts';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useList, useSought } from '../../shell/data/list.ts';
import { plainOptions } from '../../shell/data/options.ts';
import { SearchSelect } from '../../shell/kit/index.ts';

/** Subjects store the name of their level. It stays an option after the level was renamed or deleted. */
export function levelOptions(grades: Grade[], subjects: Pick<SubjectWithRelations, 'level'>[]) {
  // A null or empty level turns into [], which flatMap drops.
  const held = subjects.flatMap(({ level }) => level || []);
  // Grades come first and the Set removes repeats: grades G1, G2 and subjects with G2, Old and
  // null give G1, G2, Old.
  return plainOptions(...new Set([...grades.map(({ name }) => name), ...held]));
}

export function useSubjectList(
  loaded: { subjects: SubjectWithRelations[]; grades: Grade[] } | undefined,
  { status = 'all', inPlace }: { status?: string; inPlace: string | number },
) {
  const { t } = useLanguage();
  const [level, setLevel] = useState('');
  // Accepts undefined while loading. The inPlace key joins both filters with the caller's value,
  // as in 'G1 all 12', so a change to any of the three alters it.
  const list = useList(loaded?.subjects, {
    searchIn: ({ name, assignedTeachers }) => [name, ...assignedTeachers.map(teacher => teacher.name)],
    filter: subject => (!level || subject.level === level) && (status === 'all' || subject.status === status),
    pageSize: 10,
    sought: useSought(),
    inPlace: `${level} ${status} ${inPlace}`,
  });
  const levelFilter = (
    <SearchSelect
      aria-label={t('subjects.table.grade')}
      className="w-56"
      value={level}
      onChange={setLevel}
      options={[
        { value: '', label: t('subjects.filter.all_grades') },
        ...levelOptions(loaded?.grades ?? [], loaded?.subjects ?? []),
      ]}
    />
  );
  return { list, levelFilter };
}
