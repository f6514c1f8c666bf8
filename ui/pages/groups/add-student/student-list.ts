import { STUDENTS_FOUND } from '../../../../common/students.ts';
import { api } from '../../../shell/data/api.ts';
import { useAction, useOperation } from '../../../shell/data/operations.ts';

export const PAGE_SIZE = 8;

interface Listed {
  students: Awaited<ReturnType<typeof api.students.listRecent>>;
  /** Missing after the last page. */
  nextOffset?: number;
}

/** The students who match `query`, or the newest ones page by page if it is empty. */
export function useStudentList(query: string) {
  const listed = useOperation(
    async (): Promise<Listed> =>
      query
        ? { students: await api.students.search(query, { asShown: true, withSeats: true }) }
        : loadRecent(0),
    [query],
    { failed: 'groups.add_student.search_failed', silent: !query },
  );
  const nextOffset = listed.data?.nextOffset;
  const loadMore = useAction(
    () => loadRecent(nextOffset ?? 0).catch(() => false as const), // the button stays for another try
    { after: page => listed.setData(shown => appended(shown, page)) },
  );
  const students = listed.data?.students ?? [];
  return {
    listed,
    students,
    hasMore: nextOffset !== undefined,
    loadMore,
    /** More students may match than the search returns. */
    isCut: Boolean(query) && students.length >= STUDENTS_FOUND,
  };
}

async function loadRecent(offset: number): Promise<Listed> {
  const students = await api.students.listRecent({
    limit: PAGE_SIZE,
    offset,
    asShown: true,
    withSeats: true,
  });
  return { students, nextOffset: students.length === PAGE_SIZE ? offset + PAGE_SIZE : undefined };
}

/** Skips repeated students: each newly registered one moves the last of a page to the next. */
function appended({ students }: Listed, page: Listed): Listed {
  const fresh = page.students.filter(student => !students.some(({ id }) => id === student.id));
  return { ...page, students: [...students, ...fresh] };
}
