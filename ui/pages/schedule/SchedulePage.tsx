import { Funnel } from 'lucide-react';
import { useCallback, useState } from 'react';
import { isRunning } from '../../../common/group-state.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { PageHeader, SearchSelect } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { CancelLessonDialog } from './CancelLessonDialog.tsx';
import { type DayRange, LessonCalendar, type PickedLesson } from './LessonCalendar.tsx';
import { type LessonDialog, LessonPopover } from './LessonPopover.tsx';
import { MeetingOverrideDialog } from './MeetingOverrideDialog.tsx';
import { expandLessonOccurrences } from './occurrences.ts';
import { RescheduleLessonDialog } from './RescheduleLessonDialog.tsx';

const ALL = 'all';
const DIALOGS = {
  cancel: CancelLessonDialog,
  reschedule: RescheduleLessonDialog,
  meeting: MeetingOverrideDialog,
};

const loadCatalogue = () => Promise.all([api.groups.listAll(), api.teachers.listActive()]);

export default function SchedulePage() {
  const t = useVerticalT();
  const [teacherId, setTeacherId] = useState(ALL);
  const [picked, setPicked] = useState<PickedLesson & { dialog?: LessonDialog }>();
  const catalogue = useOperation(loadCatalogue, [], { failed: 'schedule.err_load' });
  const { overrides, setRange, reload } = useOverrides();
  const [groups, teachers = []] = catalogue.data ?? [];

  const lessonsIn = useCallback(
    ({ from, to }: DayRange) => {
      const shown = groups?.filter(
        group => isRunning(group) && (teacherId === ALL || group.teacher?.id === teacherId),
      );
      return expandLessonOccurrences(from, to, shown ?? [], overrides ?? []);
    },
    [groups, overrides, teacherId],
  );

  const Dialog = picked?.dialog && DIALOGS[picked.dialog];
  const ending = { onChanged: reload, onClose: () => setPicked(undefined) };
  return (
    <>
      <PageHeader
        icon={PAGES.schedule.icon}
        tone={PAGES.schedule.accent}
        title={t('schedule.title')}
        subtitle={t('schedule.subtitle')}
        actions={
          <SearchSelect
            className="quiet w-56"
            icon={Funnel}
            value={teacherId}
            onChange={setTeacherId}
            aria-label={t('schedule.filter.teacher_placeholder')}
            options={[
              { value: ALL, label: t('schedule.filter.all_teachers') },
              ...teachers.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        }
      />
      {!groups && <Pending operation={catalogue} />}
      <LessonCalendar lessonsIn={lessonsIn} onRange={setRange} onPick={setPicked} />

      {picked && Dialog && <Dialog occurrence={picked.occurrence} {...ending} />}
      {picked && !Dialog && (
        <LessonPopover {...picked} {...ending} onOpen={dialog => setPicked({ ...picked, dialog })} />
      )}
    </>
  );
}

/** Those of the days in view. */
function useOverrides() {
  const [range, setRange] = useState<DayRange>();
  const { from, to } = range ?? {};
  const { data: overrides, reload } = useOperation(
    () => (from ? api.lessons.listOverrides({ from, to }) : undefined),
    [from, to],
    { failed: 'schedule.err_load_overrides', keepPrevious: true },
  );
  return { overrides, setRange, reload };
}
