import { Clock, MapPin, Presentation, Undo2 } from 'lucide-react';
import { type Occurrence, scheduledSlot } from '../../../common/occurrences.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction, useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Banner, Button, Fact, PointPopover, StatusBadge } from '../../shell/kit/index.ts';
import { Families } from './CallList.tsx';
import type { PickedLesson } from './LessonCalendar.tsx';
import { type LessonChangeProps, SlotLine } from './lesson-change.tsx';
import { loadLessons } from './load-lessons.ts';
import { useUndo } from './outcome.ts';

export type LessonDialog = 'cancel' | 'reschedule' | 'meeting';

interface ActionsProps extends LessonChangeProps {
  onOpen: (dialog: LessonDialog, occurrence: Occurrence) => void;
}

export function LessonPopover({ x, y, ...actions }: PickedLesson & ActionsProps) {
  const { has } = useAuthz();
  const { occurrence, onClose } = actions;
  const { groupName, teacherName, location, override } = occurrence;
  return (
    <PointPopover x={x} y={y} onClose={onClose} aria-label={groupName}>
      <div className="grid grid-cols-1 gap-2">
        <h3 className="font-semibold">{groupName}</h3>
        <ul className="grid grid-cols-1 gap-1 text-ink-2 *:flex *:items-center *:gap-2">
          <Fact icon={Clock}>
            <SlotLine occurrence={occurrence} />
          </Fact>
          {teacherName && <Fact icon={Presentation}>{teacherName}</Fact>}
          {location && <Fact icon={MapPin}>{location}</Fact>}
        </ul>
        <Status occurrence={occurrence} />
        {occurrence.note && <StatusBadge className="justify-self-start">{occurrence.note}</StatusBadge>}
        <LastTold occurrence={occurrence} />
        {override?.reason && (
          <p className="wrap-anywhere text-ink-2" dir="auto">
            {override.reason}
          </p>
        )}
        {has('schedule.manage') && <Actions {...actions} />}
      </div>
    </PointPopover>
  );
}

/** What families were told last, if it is no longer true. Phone calls aren't stored, so they may know already. */
function LastTold({ occurrence }: { occurrence: Occurrence }) {
  const { groupId, originalDate } = scheduledSlot(occurrence);
  const { data: toCall } = useOperation(
    () => api.lessons.listMisled({ groupId, originalDate }),
    [groupId, originalDate],
    { silent: true, pollMs: 3000 }, // another desk may still be sending messages
  );
  if (!toCall?.misled.length) return null;
  return (
    <Banner tone="warning">
      {/* The buttons below it stay in view. */}
      <div className="max-h-48 overflow-auto">
        <Families misled={toCall.misled} />
      </div>
    </Banner>
  );
}

function Status({ occurrence }: { occurrence: Occurrence }) {
  const t = useVerticalT();
  const { status, override, rescheduledTo: moved } = occurrence;
  const badge = (variant: 'destructive' | 'success' | 'warning', text: string) => (
    <StatusBadge variant={variant} className="justify-self-start">
      {text}
    </StatusBadge>
  );
  if (status === 'cancelled') return badge('destructive', t('schedule.status.cancelled'));
  if (status === 'rescheduled_target') {
    const from = { date: isolated(override?.originalDate ?? ''), time: override?.originalStartTime ?? '' };
    return (
      <>
        {badge('success', t('schedule.status.rescheduled_new'))}
        <p className="text-ink-2">{t('schedule.status.rescheduled_from', from)}</p>
      </>
    );
  }
  if (!moved) return null;
  return badge(
    'warning',
    t('schedule.status.rescheduled_to', { date: isolated(moved.date), time: moved.startTime }),
  );
}

function Actions({ occurrence, onOpen, onChanged, onClose }: ActionsProps) {
  const t = useVerticalT();
  const { status, override, deliveryMode } = occurrence;
  const undo = useUndo(occurrence, { close: onClose, after: onChanged });
  const change = useAction(
    async (_dialog: LessonDialog) => {
      const stored = await loadAgain(occurrence);
      if (stored) return stored;
      onClose();
      onChanged();
      return refuse('schedule.err_no_lesson');
    },
    { failed: 'schedule.err_load', after: (stored, dialog) => onOpen(dialog, stored) },
  );
  return (
    <div className="mt-1 grid gap-1.5 empty:hidden">
      {status === 'scheduled' && (
        <>
          <Button
            size="sm"
            variant="danger-quiet"
            busy={change.busyWith('cancel')}
            onClick={() => change('cancel')}
          >
            {t('schedule.actions.cancel')}
          </Button>
          <Button size="sm" busy={change.busyWith('reschedule')} onClick={() => change('reschedule')}>
            {t('schedule.actions.reschedule')}
          </Button>
        </>
      )}
      {override && status !== 'scheduled' && (
        <Button size="sm" icon={Undo2} busy={undo.busy} onClick={() => undo(override)}>
          {t('schedule.actions.revert')}
        </Button>
      )}
      {deliveryMode !== 'offline' && status !== 'cancelled' && (
        <Button size="sm" busy={change.busyWith('meeting')} onClick={() => change('meeting')}>
          {t(`schedule.actions.${override?.meetingUrlOverride ? 'edit' : 'set'}_meeting_override`)}
        </Button>
      )}
    </div>
  );
}

/** Undefined if the group no longer has this lesson, or if it was cancelled or moved. */
async function loadAgain({ groupId, originalDate: day, originalStartTime: start, status }: Occurrence) {
  const lessons = (await loadLessons(groupId, day, day)).map(({ occurrence }) => occurrence);
  return lessons.find(lesson => lesson.status === status && lesson.originalStartTime === start);
}
