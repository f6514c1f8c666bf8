import { type RefObject, useRef } from 'react';
import { heldRotation, isRecent, ROTATION } from '../../../common/attendance.ts';
import { localDay } from '../../../common/day.ts';
import { isRunning } from '../../../common/group-state.ts';
import { weekdayOf, weeklyLessons } from '../../../common/schedule.ts';
import type { AttendanceMethod } from '../../../db/schema/index.ts';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { orderBy } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { endedLast, isOver, optionOf } from '../../shell/data/options.ts';
import { isolated, listTraits } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { shortDayName } from '../../shell/display/weekdays.ts';
import { Field, FormDialog, NumberInput, SearchSelect, Select, useConfirm } from '../../shell/kit/index.ts';
import { type Load, Pending } from '../../shell/layout/Pending.tsx';
import { findTodaysLessons, hasLessonToday } from '../schedule/index.ts';
import { closeSession } from './useMarks.ts';

const METHODS: AttendanceMethod[] = ['both', 'qr', 'code', 'manual'];

interface Values {
  groupId: string;
  method: AttendanceMethod;
  rotationSeconds: number | null;
}

const INITIAL: Values = { groupId: '', method: 'both', rotationSeconds: ROTATION.usual };

const meetsOnline = (group?: GroupWithRelations) => group !== undefined && group.deliveryMode !== 'offline';
const methodOf = ({ method }: Values, group?: GroupWithRelations) => (meetsOnline(group) ? 'manual' : method);

const timeOf = ({ startedAt }: SessionWithGroup) => isolated(formatInstant(startedAt, 'MMM dd, yyyy HH:mm'));

interface StartSessionFormProps {
  open: boolean;
  groups: Load & { data?: GroupWithRelations[] };
  /** Also called if an earlier session of the group is continued instead. */
  onStarted: (session: SessionWithGroup) => void;
  onClose: () => void;
  /** Gets the focus after the session has started. */
  rollSearch: RefObject<HTMLInputElement | null>;
}

/** Stays mounted while it is closed, so that the next session begins with the same method. */
export function StartSessionForm({ open, groups, onStarted, onClose, rollSearch }: StartSessionFormProps) {
  const t = useVerticalT();
  const hasStarted = useRef(false);
  function begin(session: SessionWithGroup) {
    hasStarted.current = true;
    onStarted(session);
  }
  const running = groups.data?.filter(isRunning) ?? [];
  const isLoaded = Boolean(groups.data);
  // biome-ignore lint/correctness/useExhaustiveDependencies: loaded once, so that the order stays under the hand
  const lessons = useOperation(
    () => (open && isLoaded ? findTodaysLessons(running) : undefined),
    [open, isLoaded],
    { silent: true, loadedOnce: true },
  );
  const groupOf = ({ groupId }: Values) => running.find(({ id }) => id === groupId);

  const goOn = useAction(
    async (session: SessionWithGroup) =>
      session.status === 'open'
        ? session
        : { ...session, ...(await api.attendance.reopenSession(session.id)) },
    {
      failed: 'attendance.toast.reopen_failed',
      close: onClose,
      after: begin,
    },
  );
  const confirm = useConfirm();
  const confirmStart = (title: string, confirmText: string, last?: SessionWithGroup, note?: string | false) =>
    confirm({
      title,
      body: [note, t('attendance.create_dialog.second_body')].filter(Boolean).join(' '),
      confirmText,
      instead: last && {
        text: t(`attendance.create_dialog.go_on_${last.status}`),
        action: () => goOn(last),
      },
      careful: true,
    });
  const confirmSecond = (earlier: SessionWithGroup) =>
    confirmStart(
      t(`attendance.create_dialog.second_title_${earlier.status}`, { time: timeOf(earlier) }),
      t('attendance.create_dialog.second_confirm'),
      earlier,
      earlier.status === 'open' && t('attendance.create_dialog.second_closes'),
    );
  const confirmWithoutLesson = (group: GroupWithRelations, last?: SessionWithGroup) =>
    confirmStart(
      t(`attendance.create_dialog.no_lesson_title${isOver(group) ? '_over' : ''}`),
      t('attendance.create_dialog.no_lesson_confirm'),
      last,
      last &&
        t('attendance.create_dialog.no_lesson_last', {
          time: `${shortDayName(weekdayOf(localDay(last.startedAt)), t)} ${timeOf(last)}`,
        }),
    );

  const form = useForm({
    guarded: open,
    initial: INITIAL,
    rules: ({ groupId }) => ({ groupId: !groupId && 'attendance.toast.select_group_required' }),
    async save(values: Values) {
      const { groupId } = values;
      const group = groupOf(values);
      const [known, hasLesson] = await Promise.all([
        api.attendance.listSessions({ groupId }),
        hasLessonToday(groupId),
      ]);
      const leftOpen = known.filter(({ status }) => status === 'open');
      const recent = [...leftOpen, ...known].find(isRecent);
      // An imported group has no week until somebody has entered its days and hours.
      const isDayOff = group && weeklyLessons(group).length > 0 && !hasLesson;
      const isMeant = recent
        ? await confirmSecond(recent)
        : !isDayOff || (await confirmWithoutLesson(group, known[0]));
      if (!isMeant) return false;
      // Students' phones might check in to a session that was left open.
      await Promise.all(leftOpen.map(({ id }) => closeSession(id)));
      return api.attendance.createSession({
        groupId,
        method: methodOf(values, group),
        rotationSeconds: heldRotation(values.rotationSeconds),
        alone: true,
      });
    },
    done: 'attendance.toast.session_started',
    failed: 'attendance.toast.start_failed',
    close: onClose,
    after: begin,
  });
  function leadOn() {
    const place = hasStarted.current ? rollSearch.current : null;
    hasStarted.current = false;
    return place;
  }
  if (!open) return null;

  const group = groupOf(form.values);
  const method = methodOf(form.values, group);
  const isPending = groups.loading || lessons.loading;
  const options = endedLast(running.toSorted(orderBy(({ id }) => lessons.data?.get(id)?.away)), t).map(
    group => {
      const hint = group.teacher?.name;
      const lesson = lessons.data?.get(group.id);
      return { ...optionOf(group), hint, figures: lesson && listTraits(lesson.time, hint) };
    },
  );
  return (
    <FormDialog
      form={form}
      title={t('attendance.create_dialog.title')}
      description={t('attendance.create_dialog.subtitle')}
      submitLabel={t('attendance.create_dialog.submit')}
      leadsTo={leadOn}
      busyLabel={t('attendance.create_dialog.submitting')}
    >
      {groups.error && <Pending operation={groups} />}
      <Field
        label={t('attendance.create_dialog.group_label')}
        hint={meetsOnline(group) && t('attendance.create_dialog.online_group_hint')}
        required
      >
        <SearchSelect
          {...form.bind('groupId')}
          pending={isPending && t('attendance.create_dialog.loading_groups')}
          placeholder={t('attendance.create_dialog.select_group')}
          options={isPending ? [] : options}
        />
      </Field>
      <Field label={t('attendance.create_dialog.method_label')}>
        <Select
          {...form.bind('method')}
          value={method}
          disabled={meetsOnline(group)}
          options={METHODS.map(value => ({ value, label: t(`attendance.create_dialog.method_${value}`) }))}
        />
      </Field>
      {method !== 'manual' && (
        <Field
          label={t('attendance.create_dialog.rotation_label')}
          hint={t('attendance.create_dialog.rotation_help')}
        >
          <NumberInput
            {...form.bind('rotationSeconds')}
            held
            min={ROTATION.min}
            max={ROTATION.max}
            empty={ROTATION.usual}
          />
        </Field>
      )}
    </FormDialog>
  );
}
