import { Archive, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction } from '../../shell/data/operations.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import {
  Card,
  cx,
  EmptyState,
  FilterPills,
  IconButton,
  Ltr,
  Pagination,
  SearchField,
  StatusBadge,
  useConfirm,
} from '../../shell/kit/index.ts';
import { type Load, Pending } from '../../shell/layout/Pending.tsx';
import { SessionStatus } from './SessionStatus.tsx';
import { isPaid, nameOf, searchedText } from './sessions.ts';
import { useDeleteSession } from './useDeleteSession.tsx';
import { marksSettled } from './useMarks.ts';
import { POLL_SECONDS } from './useRollCall.ts';

const FILTERS = ['open', 'closed', 'all'] as const;
export type SessionFilter = (typeof FILTERS)[number];

interface SessionsCardProps {
  sessions: Load & { data?: SessionWithGroup[] };
  hintOf: (session: SessionWithGroup) => string;
  /** Undefined while it is loading. */
  openCount?: number;
  selected?: SessionWithGroup;
  selectedHasCheckins: boolean;
  filter: SessionFilter;
  onFilter: (filter: SessionFilter) => void;
  /** Rows keep their places until this changes. */
  inPlace: string;
  onSelect: (session: SessionWithGroup) => void;
}

export function SessionsCard({
  sessions,
  hintOf,
  openCount,
  selected,
  selectedHasCheckins,
  filter,
  onFilter,
  inPlace,
  onSelect,
}: SessionsCardProps) {
  const t = useVerticalT();
  const list = useList(sessions.data, {
    // In one line, so that words of the group's name and of its teacher's find it together.
    searchIn: session => [searchedText(session), [session.group?.name, hintOf(session)].join(' ')],
    filter: ({ status }) => filter === 'all' || status === filter,
    pageSize: 8,
    inPlace,
  });

  return (
    <Card
      flush
      title={t('attendance.sessions.title')}
      actions={
        openCount !== undefined && (
          <StatusBadge variant={openCount > 0 ? 'success' : 'neutral'}>
            {t(openCount > 0 ? 'attendance.sessions.live' : 'attendance.sessions.none')}
          </StatusBadge>
        )
      }
    >
      <div className="grid grid-cols-1 gap-2 px-4 pt-0.5 pb-3">
        <SearchField {...list.search} placeholder={t('attendance.sessions.search_placeholder')} />
        <FilterPills
          options={FILTERS}
          value={filter}
          onChange={onFilter}
          labelOf={name => t(`attendance.sessions.filter_${name}`)}
        />
      </div>
      <Pending operation={sessions} label={t('attendance.sessions.loading')} />
      {sessions.data && list.found.length === 0 && (
        <EmptyState
          title={t(`attendance.sessions.${filter === 'open' && !list.search.value ? 'none_open' : 'empty'}`)}
        />
      )}
      <ul>
        {list.paged.map(session => (
          <SessionListItem
            key={session.id}
            session={session.id === selected?.id ? selected : session}
            isGone={list.isGone(session)}
            hint={hintOf(session)}
            selected={session.id === selected?.id}
            hasCheckins={session.id === selected?.id && selectedHasCheckins}
            onSelect={() => onSelect(session)}
            onChanged={sessions.reload}
          />
        ))}
      </ul>
      <Pagination {...list.pager} className="flex-col gap-2 border-line border-t py-3" />
      <footer className="border-line border-t px-4 py-3">
        <p className="font-medium">{t('attendance.sessions.live_updates_title')}</p>
        <p className="hint">{t('attendance.sessions.live_updates_help', { seconds: POLL_SECONDS })}</p>
      </footer>
    </Card>
  );
}

interface SessionListItemProps {
  session: SessionWithGroup;
  /** The session has left the list of open ones, but keeps its place. */
  isGone: boolean;
  hint: string;
  selected: boolean;
  /** False unless the session is selected: the others' check-ins aren't loaded. */
  hasCheckins: boolean;
  onSelect: () => void;
  onChanged: () => void;
}

function SessionListItem({
  session,
  isGone,
  hint,
  selected,
  hasCheckins,
  onSelect,
  onChanged,
}: SessionListItemProps) {
  const t = useVerticalT();
  const [outcome, setOutcome] = useState<'archived' | 'deleted'>();
  const goAs = (how: typeof outcome) => () => {
    setOutcome(how);
    return onChanged();
  };
  const remove = useDeleteSession(goAs('deleted'));
  const confirm = useConfirm();
  const confirmUnpaid = () =>
    confirm({
      title: t('attendance.sessions.archive_unpaid_title', { name: nameOf(session) }),
      body: t('attendance.sessions.archive_unpaid_body'),
      confirmText: t('common.archive'),
    });
  async function archiveSession() {
    if ((await isPaid(session)) && !(await confirmUnpaid())) return false;
    await marksSettled(session.id);
    return api.attendance.archiveSession(session.id);
  }
  const archive = useAction(archiveSession, {
    done: 'attendance.toast.archived',
    failed: 'attendance.toast.archive_failed',
    after: goAs('archived'),
  });

  return (
    <li
      className={cx(
        'flex items-center border-line border-t pe-2',
        selected ? 'bg-selected' : 'hover:bg-hover',
      )}
    >
      <button
        type="button"
        className="grid min-w-0 flex-1 cursor-pointer grid-cols-1 gap-0.5 py-2.5 ps-4 text-start -outline-offset-2"
        aria-pressed={selected}
        onClick={onSelect}
      >
        <span className="wrap-anywhere font-medium">{session.group?.name ?? '—'}</span>
        {hint && <span className="wrap-anywhere text-ink-2 text-xs">{hint}</span>}
        <span className="text-ink-2 text-xs">
          <Ltr>{formatInstant(session.startedAt, 'MMM dd, yyyy • HH:mm')}</Ltr>
        </span>
        <span className="flex flex-wrap items-center gap-x-2 text-ink-2 text-xs">
          {outcome ? (
            <StatusBadge variant="neutral">{t(`attendance.sessions.${outcome}`)}</StatusBadge>
          ) : (
            <SessionStatus isOpen={session.status === 'open' && !isGone} />
          )}
          <span>{session.method.toUpperCase()}</span>
          {hasCheckins && <span>{t('attendance.sessions.has_checkins')}</span>}
        </span>
      </button>
      <IconButton
        size="sm"
        icon={Archive}
        className={outcome && 'invisible'}
        label={t('common.archive')}
        busy={archive.busy}
        onClick={() => archive()}
      />
      <IconButton
        size="sm"
        icon={Trash2}
        className={cx('hover:text-danger-ink', outcome && 'invisible')}
        label={t('common.delete')}
        title={t(
          hasCheckins ? 'attendance.sessions.delete_disabled_title' : 'attendance.sessions.delete_title',
        )}
        busy={remove.busy}
        disabled={hasCheckins}
        onClick={() => remove(session)}
      />
    </li>
  );
}
