import type { ReportScope } from '../../../host/handlers/reports.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';

export type Reports = Awaited<ReturnType<typeof loadReports>>;

async function loadReports(scope: ReportScope) {
  const [overview, subjects, teachers, groups] = await Promise.all([
    api.reports.overview(scope),
    api.reports.bySubject(scope),
    api.reports.byTeacher(scope),
    api.reports.byGroup(scope),
  ]);
  return {
    scope,
    overview,
    subjects: namesApart(subjects),
    teachers: namesApart(teachers),
    groups: namesApart(groups),
  };
}

/** The four reports of a semester, for the branch chosen in the header. */
export function useReports(semesterId?: string) {
  const { branchFilter: branchId } = useBranch();
  const load = useOperation(
    () => loadReports({ semesterId, branchId, asShown: true }),
    [semesterId, branchId],
    { failed: 'reports.err_load', silent: true, keepPrevious: true, perLanguage: true },
  );
  const scope = load.data?.scope;
  const isOfOther = scope?.semesterId !== semesterId || scope?.branchId !== branchId;
  // After a failure, the previous figures would stand under another branch's or semester's name.
  return { ...load, data: load.error && isOfOther ? undefined : load.data };
}
