import { TriangleAlert } from 'lucide-react';
import { hasSeat } from '../../../common/group-state.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { cx, FillBar, Ltr } from '../../shell/kit/index.ts';

type Seated = Pick<GroupWithRelations, 'capacity' | 'occupancyCount'>;

const isFull = ({ capacity, occupancyCount }: Seated) => !hasSeat(capacity, occupancyCount);

/** `worded` adds the text "Group full" to the warning, where there is room for it. */
export function Seats({ group, worded }: { group: Seated; worded?: boolean }) {
  const { t } = useLanguage();
  const full = isFull(group);
  return (
    <span className={cx('relative inline-flex min-w-0 items-center gap-1.5', full && 'text-danger-ink')}>
      <b className={full ? 'font-semibold' : 'font-medium'}>
        <Ltr>{`${group.occupancyCount}/${group.capacity}`}</Ltr>
      </b>
      {full && <TriangleAlert className="icon-sm" />}
      {full && <span className={worded ? 'truncate' : 'sr-only'}>{t('groups.card.group_full')}</span>}
    </span>
  );
}

export function SeatsBar({ group }: { group: Seated }) {
  const { t } = useLanguage();
  return (
    <FillBar
      value={group.occupancyCount}
      max={group.capacity}
      label={t('groups.list.col_capacity')}
      tone={isFull(group) ? 'danger' : 'neutral'}
    />
  );
}
