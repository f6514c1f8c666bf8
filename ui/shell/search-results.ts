import type { LucideIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import { api } from './api.ts';
import { useLanguage, useVerticalT } from './language.tsx';
import { PAGES, SEARCH_PAGES } from './navigation.ts';
import { useOperation } from './operations.ts';
import type { TextKey } from './texts.ts';

export interface SearchResult {
  id: string;
  label: string;
  detail?: string | null;
  to: string;
  icon: LucideIcon;
}

interface ResultGroup {
  title: TextKey;
  results: SearchResult[];
}

/** Pages answer to every letter at once, the centre's records once the typing pauses. */
export function useSearchResults(text: string): ResultGroup[] {
  const pages: ResultGroup = { title: 'search.group_pages', results: usePages(text.trim().toLowerCase()) };
  return [pages, ...useRecords(text.trim())].filter(group => group.results.length > 0);
}

/** Both wordings find a page: who came from another centre still says "teachers" for "doctors". */
function usePages(text: string): SearchResult[] {
  const { t } = useLanguage();
  const vt = useVerticalT();
  return SEARCH_PAGES.filter(({ labelKey }) =>
    [vt(labelKey), t(labelKey)].some(label => label.toLowerCase().includes(text)),
  )
    .slice(0, 5)
    .map(({ labelKey, to, icon }) => ({ id: to, label: vt(labelKey), to, icon }));
}

type Records = Awaited<ReturnType<typeof api.search.global>>;
const NONE: Records = { students: [], teachers: [], subjects: [], groups: [] };

function useRecords(text: string): ResultGroup[] {
  const [asked, setAsked] = useState('');
  useEffect(() => {
    const pause = setTimeout(() => setAsked(text), text.length < 2 ? 0 : 300);
    return () => clearTimeout(pause);
  }, [text]);

  const { data = NONE } = useOperation(
    async () => (asked.length < 2 ? NONE : await api.search.global(asked)),
    [asked],
    { failed: null },
  );
  const { students, teachers, subjects, groups } = PAGES;
  return [
    {
      title: 'search.group_students',
      results: data.students.map(({ id, fullName, phone, parentPhone, grade }) => ({
        id,
        label: fullName,
        detail: [phone, parentPhone].filter(Boolean).join(' / ') || grade,
        to: `/students/${id}`,
        icon: students.icon,
      })),
    },
    {
      title: 'search.group_teachers',
      results: data.teachers.map(({ id, name, specialization }) => ({
        id,
        label: name,
        detail: specialization,
        to: `/teachers/${id}`,
        icon: teachers.icon,
      })),
    },
    {
      title: 'search.group_subjects',
      results: data.subjects.map(({ id, name, level }) => ({
        id,
        label: name,
        detail: level,
        to: subjects.to,
        icon: subjects.icon,
      })),
    },
    {
      title: 'search.group_groups',
      results: data.groups.map(({ id, name }) => ({ id, label: name, to: groups.to, icon: groups.icon })),
    },
  ];
}
