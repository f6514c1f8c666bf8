import { Check, X } from 'lucide-react';
import type { Ref } from 'react';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useSilence } from '../../shell/data/line.ts';
import { orderBy, useList } from '../../shell/data/list.ts';
import {
  Card,
  cx,
  EmptyState,
  IconButton,
  Ltr,
  Pagination,
  SearchField,
  StatusBadge,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { useMarks } from './useMarks.ts';
import type { Attendee, RollCall } from './useRollCall.ts';

const STANDING_TONES = { present: 'success', absent: 'destructive', joined_later: 'neutral' } as const;
const byName = orderBy((student: Attendee) => student.fullName);

interface RosterCardProps {
  rollCall: RollCall;
  session: SessionWithGroup;
  searchField: Ref<HTMLInputElement>;
}

export function RosterCard({ rollCall, session, searchField }: RosterCardProps) {
  const t = useVerticalT();
  const { roster, present, loading, error } = rollCall;
  const { marks, mark } = useMarks(session.id, rollCall);
  const isSilent = Boolean(useSilence());
  const isOpen = session.status === 'open';
  const list = useList(roster, {
    searchIn: ({ ownName, phone, parentPhone }) => [ownName, phone, parentPhone].join('\n'),
    sort: byName,
    pageSize: 100, // with a queue at the door nobody turns pages
    inPlace: '',
  });

  function row(student: Attendee) {
    const isPresent = present.has(student.id);
    // Whoever has left the group is on the roll only while he is present. Once he is gone from it, his row is out of date.
    const standing = isPresent ? 'present' : list.isGone(student) ? 'absent' : student.standing;
    const last = marks[student.id];
    const isOnItsWay = last?.state === 'on its way';
    const wasLost = last?.state === 'lost' && last.isPresent !== isPresent;
    const unstored = wasLost ? 'lost' : isOnItsWay && isSilent && 'not_stored';
    /** Undefined if he has to be marked again. */
    const marked = isOnItsWay ? last.isPresent : wasLost ? undefined : isPresent;
    return (
      <li key={student.id} className="flex items-center gap-3 border-line border-t px-4 py-1">
        <p className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-2">
          <span className="lines font-medium" dir="auto">
            {student.fullName}
          </span>
          <span className="text-ink-2 text-xs">
            <Ltr>{student.phone || '—'}</Ltr>
          </span>
        </p>
        <div className="flex items-center gap-3">
          <span className="relative">
            {/* Less striking while the session is open, when most students are still absent. */}
            <StatusBadge
              variant={STANDING_TONES[standing]}
              className={cx(isOpen && 'dotted', unstored && 'invisible')}
            >
              {t(`attendance.roster.${standing}`)}
            </StatusBadge>
            {/* Over it: no row may grow, and move the next one, under a quick hand. */}
            {unstored && (
              <StatusBadge variant="warning" className="absolute inset-y-0 end-0 min-w-full justify-center">
                {t(`attendance.roster.${unstored}`)}
              </StatusBadge>
            )}
          </span>
          {/* Not one button that switches: it would mark a student absent who checks in by phone just then. */}
          {isOpen && (
            <div className="flex gap-1">
              <IconButton
                size="sm"
                variant="soft"
                className="pointer-coarse:size-10 aria-pressed:bg-success aria-pressed:text-surface"
                icon={Check}
                label={t('attendance.roster.present')}
                aria-pressed={isPresent}
                busy={isOnItsWay && last.isPresent}
                onClick={() => marked === true || mark(student, true)}
              />
              <IconButton
                size="sm"
                variant="danger-quiet"
                className="pointer-coarse:size-10"
                icon={X}
                label={t('attendance.roster.absent')}
                aria-pressed={standing === 'absent'}
                busy={isOnItsWay && !last.isPresent}
                onClick={() => marked === false || mark(student, false)}
              />
            </div>
          )}
        </div>
      </li>
    );
  }

  return (
    <Card
      flush
      title={t('attendance.roster.title')}
      actions={<StatusBadge variant="info">{roster.length}</StatusBadge>}
    >
      <div className="px-4 pt-0.5 pb-3">
        <SearchField
          ref={searchField}
          {...list.search}
          placeholder={t('attendance.roster.search_placeholder')}
        />
      </div>
      {list.found.length === 0 &&
        (loading || error ? (
          <Pending operation={rollCall} label={t('attendance.roster.loading')} />
        ) : (
          <EmptyState title={t('attendance.roster.empty')} />
        ))}
      <ul>{list.paged.map(row)}</ul>
      <Pagination {...list.pager} className="flex-col gap-2 border-line border-t py-3" />
    </Card>
  );
}
