import { ChevronDown, PhoneCall } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Misled } from '../../../host/lib/lessons/expectations.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz, useUser } from '../../shell/contexts/session.tsx';
import { whenDone } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { changeToCall, resumeToCall, type ToCall, useToCall } from '../../shell/data/untold.tsx';
import { isolated } from '../../shell/display/format.ts';
import { Button, CopyButton, CountBadge, ignoreEarlyPresses, Ltr, once } from '../../shell/kit/index.ts';
import type { CallListProps } from '../../shell/layout/domain.ts';
import { askAgain, listNewcomer } from './to-call.ts';

/**
 * The families to call. It stands in the sidebar, where it neither covers nor moves anything of the page when it opens
 * by itself, and always has the same height, so that nothing moves when it grows.
 */
export function CallList({ collapsed, onExpand }: CallListProps) {
  const t = useVerticalT();
  const title = t('common.call_them');
  const lessons = useToCall();
  const families = lessons.flatMap(({ found }) => found?.misled ?? []);
  const count = new Set(families.map(({ studentId }) => studentId)).size;
  const latest = lessons[0]?.changedAt ?? 0;
  /** The latest change when the list was folded. The next one unfolds it. */
  const [foldedAt, setFoldedAt] = useState(0);
  if (foldedAt && latest > foldedAt) setFoldedAt(0); // stays open when that change is settled
  const isOpen = latest > foldedAt && !collapsed;
  const { role } = useAuthz();
  const centreId = useUser()?.tenantId ?? '';
  useEffect(() => void askAgain(resumeToCall(centreId)), [centreId]);
  useEffect(listenForSeats, []);
  useOperation(() => askAgain(), [], { pollMs: 60_000, pollInFocus: true });

  function flip() {
    setFoldedAt(isOpen ? latest : 0);
    if (collapsed) onExpand();
  }

  return (
    <>
      <p role="status" className="sr-only">
        {count > 0 && `${title} (${count})`}
      </p>
      {lessons.length > 0 && (
        <section ref={ignoreEarlyPresses} className="call-list" aria-label={title}>
          <button
            type="button"
            className="nav-head"
            aria-expanded={isOpen}
            title={t(isOpen ? 'nav.collapse_section' : 'nav.expand_section')}
            onClick={once(flip)}
          >
            <PhoneCall className="icon-sm" />
            <span>{title}</span>
            <CountBadge count={count} />
            <ChevronDown className="icon-sm chev" />
          </button>
          {isOpen && (
            // A lesson that was just changed is seen, however far the list was scrolled.
            <ul key={latest} ref={ignoreEarlyPresses}>
              {/* Teachers change lessons at home, in the evening. */}
              {role === 'teacher' && <li>{t('schedule.to_call.only_here')}</li>}
              {lessons.map(lesson => (
                <LessonToCall
                  key={lesson.groupId + lesson.originalDate}
                  lesson={lesson}
                  onDone={() => changeToCall(kept => kept.filter(other => other !== lesson))}
                />
              ))}
            </ul>
          )}
        </section>
      )}
    </>
  );
}

/** All that gives a student a seat here. */
const listenForSeats = () =>
  whenDone(
    [
      'subscriptions.create',
      'subscriptions.updateStatus',
      'subscriptions.transfer',
      'bookingRequests.approve',
    ],
    ({ groupId, studentId }) => {
      askAgain(); // he may have left a group that is listed
      if (groupId) listNewcomer({ groupId, studentId });
    },
  );

function LessonToCall({ lesson, onDone }: { lesson: ToCall; onDone: () => void }) {
  const t = useVerticalT();
  const { groupName, originalDate, found } = lesson;

  function describe() {
    if (!found) return t('schedule.to_call.unknown');
    const { takesPlace } = found;
    return takesPlace
      ? t('schedule.to_call.now', { date: isolated(takesPlace.date), time: takesPlace.time })
      : t('schedule.to_call.now_off');
  }

  return (
    <li>
      <div className="sticky -top-1.5 flex items-center gap-2 bg-chrome py-1.5">
        <h3 dir="auto" className="flex-1 text-ink">
          {groupName}
        </h3>
        <Button size="sm" data-repeated onClick={once(onDone)}>
          {t('common.done')}
        </Button>
      </div>
      <Ltr>{originalDate}</Ltr> • {describe()}
      {found && <Families misled={found.misled} />}
    </li>
  );
}

/** Each family with its phone number, below what it was told last. */
export function Families({ misled }: { misled: Misled[] }) {
  const { t } = useLanguage();
  const alike = Map.groupBy(misled, ({ told }) =>
    typeof told === 'string'
      ? t(`schedule.to_call.told_${told}`)
      : t('schedule.to_call.told_moved', { date: isolated(told.date), time: told.time }),
  );
  return [...alike].map(([told, families]) => (
    <div key={told} className="not-first:mt-2">
      <p>{told}</p>
      <PhoneNumbers families={families} />
    </div>
  ));
}

export const PhoneNumbers = ({ families }: { families: Omit<Misled, 'told'>[] }) => (
  <ul>
    {families.map(({ studentId, name, phone }) => (
      <li key={studentId} className="flex items-baseline gap-2">
        <bdi className="flex-1 font-medium text-ink">{name}</bdi>
        {phone ? (
          <CopyButton value={phone} label={phone} copiedLabel={phone} dir="ltr" variant="link" silent />
        ) : (
          '—'
        )}
      </li>
    ))}
  </ul>
);
