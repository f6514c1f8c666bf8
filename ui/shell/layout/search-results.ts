import type { LucideIcon } from 'lucide-react';
import { searcher } from '../../../common/search.ts';
import { type PlainKey, translate } from '../../../common/texts.ts';
import { useLanguage, useVerticalT } from '../contexts/language.tsx';
import { api } from '../data/api.ts';
import { useDebounced } from '../data/debounced.ts';
import { useOperation } from '../data/operations.ts';
import { PAGES, SEARCH_PAGES } from './navigation.ts';

export interface SearchResult {
  id: string;
  label: string;
  detail?: string | null;
  to: string;
  /** If `to` is a list: the text to search for there. */
  sought?: string;
  icon: LucideIcon;
}

interface ResultGroup {
  title: PlainKey;
  results: SearchResult[];
}

/**
 * Pages are found with every letter, the centre's records after a pause or when typing is `done`. Until then, and if
 * loading fails, records for an earlier text are shown: only the first `known` results are for this one.
 */
export function useSearchResults(text: string, done: boolean) {
  const query = text.trim();
  const pages: ResultGroup = { title: 'search.group_pages', results: usePages(query) };
  const { records, ...search } = useRecords(query, done);
  const groups = [pages, ...toGroups(records)].filter(group => group.results.length > 0);
  const known = search.searching || search.error ? pages.results.length : Number.POSITIVE_INFINITY;
  return { groups, known, ...search };
}

/** Searches both wordings, so that "teachers" also finds the page that is called "Doctors" here. */
function usePages(query: string): SearchResult[] {
  const { language } = useLanguage();
  const t = useVerticalT();
  if (!query) return [];
  const holds = searcher(query);
  return SEARCH_PAGES.filter(({ labelKey }) => holds(t(labelKey), translate(language, labelKey)))
    .slice(0, 5)
    .map(({ labelKey, to, icon }) => ({ id: to, label: t(labelKey), to, icon }));
}

type Records = Awaited<ReturnType<typeof api.search.global>>;
const NONE: Records = { students: [], teachers: [], subjects: [], groups: [] };

function useRecords(query: string, done: boolean) {
  const asked = useDebounced(query, done || query.length < 2 ? 0 : 300);
  const { data, loading, error, reload } = useOperation(
    async () => (asked.length < 2 ? NONE : await api.search.global(asked)),
    [asked],
    { silent: true, keepPrevious: true },
  );
  return { records: data ?? NONE, searching: loading || asked !== query, error, reload };
}

function toGroups(records: Records): ResultGroup[] {
  const { students, teachers, subjects, groups } = PAGES;
  return [
    {
      title: 'search.group_students',
      results: records.students.map(({ id, fullName, phone, parentPhone, grade }) => ({
        id,
        label: fullName,
        detail: [phone, parentPhone].filter(Boolean).join(' / ') || grade,
        to: `/students/${id}`,
        icon: students.icon,
      })),
    },
    {
      title: 'search.group_teachers',
      results: records.teachers.map(({ id, name, specialization }) => ({
        id,
        label: name,
        detail: specialization,
        to: `/teachers/${id}`,
        icon: teachers.icon,
      })),
    },
    {
      title: 'search.group_subjects',
      results: records.subjects.map(({ id, name, level }) => ({
        id,
        label: name,
        detail: level,
        to: subjects.to,
        sought: name,
        icon: subjects.icon,
      })),
    },
    {
      title: 'search.group_groups',
      results: records.groups.map(({ id, name }) => ({
        id,
        label: name,
        to: groups.to,
        sought: name,
        icon: groups.icon,
      })),
    },
  ];
}
