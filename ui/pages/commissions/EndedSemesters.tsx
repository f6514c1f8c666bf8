import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Banner } from '../../shell/kit/index.ts';

/** A group earns until it is archived, also after its semester: staff may have forgotten to. */
export function EndedSemesters({ before }: { before: string }) {
  const t = useVerticalT();
  const loaded = useOperation(() => Promise.all([api.groups.listAll(), api.teachers.list()]), [], {
    silent: true,
  });
  const [groups = [], teachers = []] = loaded.data ?? [];
  const earners = new Set(teachers.filter(row => row.commissionType === 'percent').map(({ id }) => id));
  const names = groups
    .filter(
      group =>
        !group.archivedAt &&
        !group.archivedForVerticalSwitchAt &&
        group.occupancyCount > 0 &&
        group.monthlyFeeEgp,
    )
    .filter(({ semester, teacherId }) => semester && semester.endDate < before && earners.has(`${teacherId}`))
    .map(({ name }) => isolated(name));
  if (names.length === 0) return null;
  return (
    <Banner tone="info">
      {t('reports.commissions.semester_over', { groups: names.join(t('common.list_separator')) })}
    </Banner>
  );
}
