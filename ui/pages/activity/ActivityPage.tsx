import { useState } from 'react';
import { Navigate } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Card,
  EmptyState,
  FilterPills,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
  Skeleton,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { ActivityRow } from './ActivityRow.tsx';
import { describeActivity } from './entry.ts';
import { useSharedNames } from './shared-names.ts';

const PAGE_SIZE = 30;

/** The prefixes of the actions that each filter shows. */
const ACTIVITY_FILTERS = {
  all: [''],
  auth: ['auth.'],
  user: ['user.'],
  student: ['student.'],
  booking: ['booking.', 'booking_request.'],
  attendance: ['attendance.'],
  settings: ['settings.'],
};
type Filter = keyof typeof ACTIVITY_FILTERS;

export default function ActivityPage() {
  const { isAdmin, loading } = useAuthz();
  if (loading) return null;
  return isAdmin ? <ActivityLog /> : <Navigate to="/" replace />;
}

/** The host pages the log: filter and search apply to the loaded page only. */
function ActivityLog() {
  const t = useVerticalT();
  const [page, setPage] = useState(0);
  const [filter, setFilter] = useState<Filter>('all');

  const log = useOperation(() => api.activity.list({ limit: PAGE_SIZE, offset: page * PAGE_SIZE }), [page], {
    failed: 'activity.load_failed',
    keepPrevious: true,
  });
  const { found, search } = useList(log.data?.rows, {
    searchIn: ({ userName, userEmail, action, description, metadata }) => [
      [userName, userEmail, action, description, metadata?.studentName].filter(Boolean).join('\n'),
      describeActivity(action, description, t),
    ],
    filter: ({ action }) => ACTIVITY_FILTERS[filter].some(start => action.startsWith(start)),
  });
  const addressOf = useSharedNames();
  const isNarrowed = search.value !== '' || filter !== 'all';
  const empty = isNarrowed ? 'empty_no_match' : 'empty';
  const total = log.data?.total ?? 0;
  const searched = t('activity.searched', {
    from: page * PAGE_SIZE + 1,
    to: Math.min((page + 1) * PAGE_SIZE, total),
    total,
  });

  return (
    <>
      <PageHeader
        icon={PAGES.activity.icon}
        tone={PAGES.activity.accent}
        title={t('activity.page_title')}
        subtitle={t('activity.page_subtitle')}
      />
      <Filters>
        <SearchField {...search} placeholder={t('activity.search_placeholder')} />
        <FilterPills
          options={Object.keys(ACTIVITY_FILTERS) as Filter[]}
          value={filter}
          onChange={setFilter}
          labelOf={key => t(`activity.filters.${key}`)}
        />
      </Filters>

      {log.error && !log.loading ? (
        <Pending operation={log} />
      ) : (
        <Card flush>
          {isNarrowed && total > PAGE_SIZE && <p className="muted px-4 py-3">{searched}</p>}
          {!log.data ? (
            <Placeholder />
          ) : found.length === 0 ? (
            <EmptyState
              icon={PAGES.activity.icon}
              title={t(`activity.${empty}_title`)}
              description={t(`activity.${empty}_desc`)}
            />
          ) : (
            <ul>
              {found.map(entry => (
                <ActivityRow key={entry.id} entry={entry} address={addressOf(entry)} />
              ))}
            </ul>
          )}
        </Card>
      )}
      <Pagination
        currentPage={page}
        totalItems={total}
        pageSize={PAGE_SIZE}
        onPageChange={setPage}
        disabled={log.loading}
        itemLabel=""
      />
    </>
  );
}

const Placeholder = () => (
  <div className="grid gap-4 p-4" aria-busy>
    {[1, 2, 3, 4, 5, 6, 7, 8].map(bar => (
      <Skeleton key={bar} height={44} />
    ))}
  </div>
);
