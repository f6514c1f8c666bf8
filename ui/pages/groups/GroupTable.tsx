/*
 * Draws the active groups as table rows, the denser counterpart of the card grid. `COLUMNS` sets
 * the kind and width of the columns, `cellsOf` fills them for one group, and the heads come from
 * `useGroupHead`. Place and delivery mode are not shown here.
 */
import { Fragment, type ReactNode } from 'react';
import { type ScheduledGroup, weeklyHours } from '../../../common/schedule.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { Ltr, StatusBadge, Table } from '../../shell/kit/index.ts';
import { GroupName } from '../branches/index.ts';
import { Seats } from './Seats.tsx';
import { TermNote } from './TermNote.tsx';
import { useGroupHead } from './useGroupHead.ts';

interface GroupTableProps {
  groups: GroupWithRelations[];
  menuOf: (group: GroupWithRelations) => ReactNode;
}

/**
 * The keys tie the table together: `cellsOf` returns one cell under each of them, so a column must
 * be added or renamed in both places. `as const` keeps the kinds as literal types.
 */
const COLUMNS = {
  name: { kind: 'text', className: 'py-1.5' },
  subject: 'text',
  teacher: 'person',
  schedule: { kind: 'text', className: 'py-1.5' },
  capacity: { kind: 'number', width: 104 },
  status: { kind: 'status', width: 120 },
  actions: 'menu',
} as const;

/**
 * The status cell always says active, so archived groups must not be passed in.
 */
export function GroupTable({ groups, menuOf }: GroupTableProps) {
  const { t } = useLanguage();
  return (
    <Table
      columns={COLUMNS}
      headOf={useGroupHead()}
      rows={groups}
      cellsOf={group => ({
        name: (
          <>
            <GroupName name={group.name} branch={group.branch?.name} className="font-medium text-ink" />
            <p className="hint">
              <bdi>{group.semester?.name}</bdi>
              <TermNote group={group} />
            </p>
          </>
        ),
        subject: group.subject?.name,
        teacher: group.teacher?.name,
        schedule: <Schedule group={group} />,
        capacity: <Seats group={group} />,
        status: <StatusBadge variant="success">{t('common.active')}</StatusBadge>,
        actions: menuOf(group),
      })}
    />
  );
}

function Schedule({ group }: { group: ScheduledGroup }) {
  const { t } = useLanguage();
  const week = weeklyHours(group);
  if (!week.length) return <span className="faint">—</span>;
  // Days with the same hours come as one entry of `week`, and the hours serve as its key.
  return week.map(({ days, hours }) => (
    <Fragment key={hours}>
      <p>{formatWeekdays(days, t)}</p>
      <p className="hint">
        <Ltr>{hours}</Ltr>
      </p>
    </Fragment>
  ));
}
