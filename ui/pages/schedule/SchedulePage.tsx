import { Funnel } from 'lucide-react';
import { useCallback, useState } from 'react';
import { addDays, daysBetween, today } from '../../../common/day.ts';
import { isRunning } from '../../../common/group-state.ts';
import { findOccurrences, type Occurrence } from '../../../common/occurrences.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT, type VerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { REGULARLY, useOperation } from '../../shell/data/operations.ts';
import { optionOf } from '../../shell/data/options.ts';
import { namesById, tellApart, withBranch } from '../../shell/display/tell-apart.ts';
import { cx, LoadingState, PageHeader, SearchSelect } from '../../shell/kit/index.ts';
import { onDemand } from '../../shell/kit/on-demand.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { CancelLessonDialog } from './CancelLessonDialog.tsx';
import type { DayRange, PickedLesson } from './LessonCalendar.tsx';
import { type LessonDialog, LessonPopover } from './LessonPopover.tsx';
import { eventOf, type ShownLesson } from './lesson-events.ts';
import { takesPlace } from './load-lessons.ts';
import { MeetingOverrideDialog } from './MeetingOverrideDialog.tsx';
import { RescheduleLessonDialog } from './RescheduleLessonDialog.tsx';

/** Large, so its code is loaded at the same time as the lessons. */
const LessonCalendar = onDemand(
  async () => ({ default: (await import('./LessonCalendar.tsx')).LessonCalendar }),
  null,
);

const ALL = 'all';
const DIALOGS = {
  cancel: CancelLessonDialog,
  reschedule: RescheduleLessonDialog,
  meeting: MeetingOverrideDialog,
};

const loadCatalogue = () => Promise.all([api.groups.list({ asShown: true }), api.teachers.listActive()]);

export default function SchedulePage() {
  const t = useVerticalT();
  const [teacherId, setTeacherId] = useState(ALL);
  const [picked, setPicked] = useState<PickedLesson & { dialog?: LessonDialog }>();
  const catalogue = useOperation(loadCatalogue, [], { failed: 'schedule.err_load', ...REGULARLY });
  const [shown, setShown] = useState(thisWeek);
  const show = useCallback((days: DayRange) => {
    setShown(days);
    // On a new day, a popover that was left open would lie over another week's lessons.
    setPicked(last => (last?.dialog || (last && isWithin(days, dayOf(last))) ? last : undefined));
  }, []);
  const changes = useChanges(shown);
  const [groups, teachers = []] = catalogue.data ?? [];
  const known = changes.data;

  const lessonsIn = useCallback(
    (days: DayRange) => {
      // Without the changes of these days, a cancelled lesson would be shown as taking place.
      if (!groups || !known || !isWithin(known, days)) return undefined;
      const running = groups.filter(
        group => isRunning(group) && (teacherId === ALL || group.teacher?.id === teacherId),
      );
      const occurrences = findOccurrences(days.from, days.to, running, known.overrides);
      return withNotes(withTeachers(occurrences, running), running, t).map(eventOf);
    },
    [groups, known, teacherId, t],
  );
  const lessons = {
    data: groups && known && isWithin(known, shown) ? known : undefined,
    error: catalogue.error ?? changes.error,
    loading: catalogue.loading || changes.loading,
    reload: () => Promise.all([catalogue.reload(), changes.reload()]),
  };

  const group = groups?.find(({ id }) => id === picked?.occurrence.groupId);
  const occurrence = picked && {
    ...picked.occurrence,
    groupName: group ? withBranch(group).name : picked.occurrence.groupName,
  };
  const Dialog = picked?.dialog && DIALOGS[picked.dialog];
  // A colleague has changed the lesson. With its new state in the popover, "Undo" would come to lie under the hand.
  const isChanged =
    picked && !Dialog && lessonsIn(dayOf(picked))?.every(({ id }) => id !== eventOf(picked.occurrence).id);
  if (isChanged) setPicked(undefined);
  const ending = {
    onChanged: lessons.reload, // also loads the groups, whose hours may have changed
    onClose: () => setPicked(undefined),
  };
  const filter = (
    <SearchSelect
      className="quiet not-print:[&>span]:truncate"
      icon={Funnel}
      value={teacherId}
      onChange={setTeacherId}
      aria-label={t('schedule.filter.teacher_placeholder')}
      options={[{ value: ALL, label: t('schedule.filter.all_teachers') }, ...teachers.map(optionOf)]}
    />
  );
  return (
    <>
      <PageHeader
        icon={PAGES.schedule.icon}
        tone={PAGES.schedule.accent}
        title={t('schedule.title')}
        subtitle={t('schedule.subtitle')}
        actions={<div className="not-print:w-56 not-print:min-[68rem]:hidden">{filter}</div>}
      />
      <Pending operation={lessons} placeholder={null} />
      <div className={cx('relative', !lessons.data && 'calendar-unknown')}>
        <div className="calendar-filter max-[68rem]:hidden print:hidden">{filter}</div>
        <LessonCalendar lessonsIn={lessonsIn} onRange={show} onPick={setPicked} />
        {!lessons.data && lessons.loading && (
          <div className="calendar-loading">
            <LoadingState />
          </div>
        )}
      </div>

      {occurrence && Dialog && <Dialog occurrence={occurrence} {...ending} />}
      {occurrence && !Dialog && (
        <LessonPopover
          {...picked}
          occurrence={occurrence}
          {...ending}
          // Not if the popover was closed while the lesson was being loaded.
          onOpen={(dialog, occurrence) =>
            setPicked(now => (now === picked ? { ...picked, dialog, occurrence } : now))
          }
        />
      )}
    </>
  );
}

/** Equal names add the teacher first, since a lesson has little room, and more only if one has several such groups. */
function withTeachers(occurrences: Occurrence[], groups: GroupWithRelations[]) {
  // With all groups, one would be named with its term as soon as the next term's is entered.
  const met = new Set(occurrences.map(({ groupId }) => groupId));
  const taught = tellApart(
    groups
      .filter(({ id }) => met.has(id))
      .map(group => ({ group, label: group.name, known: { teacher: group.teacher } })),
  );
  const names = namesById(taught.map(({ group, label }) => ({ ...group, name: label })));
  return occurrences.map(occurrence => ({
    ...occurrence,
    groupName: names.get(occurrence.groupId) ?? occurrence.groupName,
  }));
}

/** Marks what is to come in groups that everybody has left: a teacher would come for nothing. */
function withNotes(occurrences: Occurrence[], groups: GroupWithRelations[], t: VerticalT): ShownLesson[] {
  const deserted = new Set(groups.filter(group => group.isDeserted).map(({ id }) => id));
  const day = today();
  return occurrences.map(occurrence =>
    deserted.has(occurrence.groupId) && occurrence.originalDate >= day && takesPlace(occurrence)
      ? { ...occurrence, note: t('schedule.status.no_students') }
      : occurrence,
  );
}

/** Also loads as many days before and after the shown ones, so that the next page is there at once. */
const useChanges = ({ from, to }: DayRange) =>
  useOperation(() => loadAround(from, to), [from, to], {
    failed: 'schedule.err_load_overrides',
    keepPrevious: true,
    ...REGULARLY, // teachers cancel lessons from home, while families ask at the desk
  });

const isWithin = (known: DayRange, { from, to }: DayRange) => known.from <= from && to <= known.to;

const dayOf = ({ occurrence: { originalDate: day } }: PickedLesson): DayRange => ({ from: day, to: day });

/** The week with which the calendar opens. It begins on Saturday. */
function thisWeek(): DayRange {
  const from = addDays(today(), -((new Date(today()).getUTCDay() + 1) % 7));
  return { from, to: addDays(from, 6) };
}

async function loadAround(first: string, last: string) {
  const days = Math.max(daysBetween(first, last) + 1, 42); // enough to switch from a week to its month
  const [from, to] = [addDays(first, -days), addDays(last, days)];
  return { from, to, overrides: await api.lessons.listOverrides({ from, to, withMovedIn: true }) };
}
