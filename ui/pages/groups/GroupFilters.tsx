/*
 * Filters groups by subject, teacher and gender. `useGroupFilters` holds the choices and derives
 * both the field bindings and the `passes` test from them, and `GroupFilters` draws the fields
 * from that same result. The page that calls the hook therefore has to pass its result on to the
 * component, not call the hook twice.
 */
import { useMemo, useState } from 'react';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { fieldsOver } from '../../shell/data/form.ts';
import { optionsByName } from '../../shell/data/options.ts';
import { SearchSelect, Select } from '../../shell/kit/index.ts';

type Filtered = Pick<GroupWithRelations, 'subject' | 'teacher' | 'gender'>;

/**
 * Stands for no filter. It shares the value space of the ids, so no subject or teacher may have it
 * as an id.
 */
const ALL = 'all';

/** `passes` is the `filter` for `useList`. */
export function useGroupFilters(groups: readonly Filtered[] | undefined) {
  const [chosen, setChosen] = useState({ subject: ALL, teacher: ALL, gender: ALL });
  // The choices come from the groups themselves, so a subject without a group is not offered.
  const subjects = useMemo(() => optionsByName(groups?.map(group => group.subject) ?? []), [groups]);
  const teachers = useMemo(() => optionsByName(groups?.map(group => group.teacher) ?? []), [groups]);

  // Drops a choice that no group has any more: its field would look empty, but still filter.
  const offered = (options: typeof subjects, id: string) =>
    options.some(({ value }) => value === id) ? id : ALL;
  // The choice is checked on each render and `chosen` itself is kept, so it applies again if its
  // option comes back. Gender needs no check, because its options are fixed.
  const subject = offered(subjects, chosen.subject);
  const teacher = offered(teachers, chosen.teacher);
  const { gender } = chosen;

  return {
    subjects,
    teachers,
    bind: fieldsOver({ subject, teacher, gender }, change => setChosen({ ...chosen, ...change })).bind,
    // The three tests are joined by "and". A group without a teacher fails as soon as a teacher is
    // chosen.
    passes: (group: Filtered) =>
      (gender === ALL || group.gender === gender) &&
      (teacher === ALL || group.teacher?.id === teacher) &&
      (subject === ALL || group.subject?.id === subject),
  };
}

export function GroupFilters({ filters }: { filters: ReturnType<typeof useGroupFilters> }) {
  const t = useVerticalT();
  return (
    <>
      <SearchSelect
        {...filters.bind('subject')}
        aria-label={t('groups.filter.subject_aria')}
        options={[{ value: ALL, label: t('groups.filter.all_subjects') }, ...filters.subjects]}
      />
      <SearchSelect
        {...filters.bind('teacher')}
        aria-label={t('groups.filter.teacher_aria')}
        options={[{ value: ALL, label: t('groups.filter.all_teachers') }, ...filters.teachers]}
      />
      <Select
        {...filters.bind('gender')}
        aria-label={t('groups.filter.gender_aria')}
        options={[
          { value: ALL, label: t('groups.filter.all_genders') },
          { value: 'male', label: t('groups.filter.male_only') },
          { value: 'female', label: t('groups.filter.female_only') },
          { value: 'mixed', label: t('groups.filter.mixed') },
        ]}
      />
    </>
  );
}
