import { CalendarCheck, Gauge, UserCheck, UsersRound } from 'lucide-react';
import { useState } from 'react';
import { sumOf } from '../../../common/sum.ts';
import type { GroupReportRow } from '../../../host/handlers/reports.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useList } from '../../shell/data/list.ts';
import { Button, CardGrid, FigureCard, FigureGrid, FilterPills } from '../../shell/kit/index.ts';
import { EmptyCard, NoResults } from './EmptyCard.tsx';
import { formatPercent } from './figures.ts';
import { GroupReportCard } from './GroupReportCard.tsx';
import { ReportListControls } from './ReportListControls.tsx';
import { GROUP_SORTS } from './sorts.ts';

const GROUPS_PAGE_SIZE = 24;
const STATUSES = ['all', 'active', 'archived'] as const;
const DELIVERIES = ['all', 'offline', 'online', 'hybrid'] as const;

const hasStatus = (status: string) => (row: GroupReportRow) =>
  status === 'all' || row.running === (status === 'active');
const hasDelivery = (delivery: string) => (row: GroupReportRow) =>
  delivery === 'all' || row.deliveryMode === delivery;

export function GroupsTab({ rows }: { rows: GroupReportRow[] }) {
  const t = useVerticalT();
  const [sort, setSort] = useState<keyof typeof GROUP_SORTS>('occupancy_desc');
  const [status, setStatus] = useState<(typeof STATUSES)[number]>('all');
  const [chosenDelivery, setDelivery] = useState('all');

  const countOf = (mode: string) => rows.filter(hasDelivery(mode)).length;
  const modes =
    countOf('online') + countOf('hybrid')
      ? DELIVERIES.filter(mode => mode === 'offline' || countOf(mode))
      : [];
  // Falls back to all: another semester may have no group of the chosen kind, and then hides its pill.
  const delivery = modes.find(mode => mode === chosenDelivery) ?? 'all';

  const { found, search } = useList(rows, {
    searchIn: row => [row.name, row.subject, row.teacher],
    filter: row => hasStatus(status)(row) && hasDelivery(delivery)(row),
    sort: GROUP_SORTS[sort],
  });
  if (rows.length === 0) return <EmptyCard icon={UsersRound} title={t('reports.empty_groups')} />;

  return (
    <>
      <GroupFigures rows={rows} />
      <ReportListControls
        search={search}
        placeholder={t('reports.groups_controls.search_placeholder')}
        sort={sort}
        onSort={setSort}
        sorts={GROUP_SORTS}
        labelOf={name => t(`reports.groups_controls.sort_${name}`)}
        shown={found.length}
        total={rows.length}
      >
        <FilterPills
          options={STATUSES}
          value={status}
          onChange={setStatus}
          labelOf={value =>
            `${t(value === 'all' ? 'reports.groups_controls.status_all' : `reports.groups_kpi.status_${value}`)} (${rows.filter(hasStatus(value)).length})`
          }
        />
        {modes.length > 0 && (
          <FilterPills
            options={modes}
            value={delivery}
            onChange={setDelivery}
            labelOf={mode =>
              t(`reports.groups_controls.delivery_${mode}`) + (mode === 'all' ? '' : ` (${countOf(mode)})`)
            }
          />
        )}
      </ReportListControls>
      {/* The key makes every new choice start at the first page. */}
      <GroupCards key={[search.value, sort, status, delivery].join()} rows={found} />
    </>
  );
}

function GroupFigures({ rows }: { rows: GroupReportRow[] }) {
  const t = useVerticalT();
  const active = rows.filter(hasStatus('active')).length;
  return (
    <FigureGrid>
      <FigureCard
        icon={UsersRound}
        tone="peach"
        label={t('reports.groups_kpi.total_groups')}
        value={rows.length}
        hint={t('reports.groups_kpi.status_breakdown', { active, archived: rows.length - active })}
      />
      <FigureCard
        icon={Gauge}
        tone="sky"
        label={t('reports.groups_kpi.avg_occupancy')}
        value={formatPercent(sumOf(rows, 'utilization') / rows.length)}
      />
      <FigureCard
        icon={UserCheck}
        tone="mint"
        label={t('reports.groups_kpi.avg_attendance')}
        value={formatPercent(sumOf(rows, 'attendanceRate') / rows.length)}
      />
      <FigureCard
        icon={CalendarCheck}
        tone="lavender"
        label={t('reports.groups_kpi.total_checkins')}
        value={sumOf(rows, 'checkins')}
        hint={t('reports.groups_kpi.checkins_hint', { sessions: sumOf(rows, 'sessions') })}
      />
    </FigureGrid>
  );
}

function GroupCards({ rows }: { rows: GroupReportRow[] }) {
  const t = useVerticalT();
  const [shown, setShown] = useState(GROUPS_PAGE_SIZE);
  if (rows.length === 0) return <NoResults />;
  return (
    <>
      <CardGrid>
        {rows.slice(0, shown).map(row => (
          <GroupReportCard key={row.id} row={row} />
        ))}
      </CardGrid>
      {rows.length > shown && (
        <Button className="self-center" onClick={() => setShown(shown + GROUPS_PAGE_SIZE)}>
          {t('reports.groups_controls.show_more', { remaining: rows.length - shown })}
        </Button>
      )}
    </>
  );
}
