import { useMemo } from 'react';
import { groupState } from '../../../common/group-state.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { endedLast, optionOf } from '../../shell/data/options.ts';
import { Field, FieldRow, FormDialog, SearchSelect, Select } from '../../shell/kit/index.ts';
import { otherSeats, WaitingNote } from '../groups/index.ts';
import { toStoredStatus, UI_STATUSES, type UiStatus } from './status.ts';

interface AddBookingDialogProps {
  onAdded: () => unknown;
  onClose: () => void;
}

/** Loads the groups again, since the page's seat counts may be outdated. */
const loadChoices = () =>
  Promise.all([
    api.students.list({ asShown: true }),
    api.subjects.list(),
    api.teachers.listActive(),
    api.groups.list({ asShown: true }),
  ]);

export function AddBookingDialog({ onAdded, onClose }: AddBookingDialogProps) {
  const t = useVerticalT();
  const choices = useOperation(loadChoices, [], { failed: 'bookings.toast.load_failed', silent: true });
  const pending = choices.loading && t('common.loading');
  const [students, subjects = [], teachers = [], groups = []] = choices.data ?? [];
  const studentOptions = useMemo(
    () =>
      (students ?? []).map(student => ({
        value: student.id,
        label: student.fullName,
        hint: student.parentPhone ?? '',
        known: student,
      })),
    [students],
  );

  const form = useForm({
    initial: { studentId: '', subjectId: '', teacherId: '', groupId: '', status: 'confirmed' as UiStatus },
    rules: values => {
      const chosen = (id: string) => !id && 'bookings.validation.student_group_required';
      return {
        studentId: chosen(values.studentId),
        subjectId: !values.groupId && chosen(values.subjectId),
        teacherId: !values.groupId && chosen(values.teacherId),
        groupId: chosen(values.groupId),
      };
    },
    save: ({ studentId, groupId, status }) =>
      api.subscriptions.create({ studentId, groupId, status: toStoredStatus(status) }),
    done: 'bookings.toast.created',
    failed: 'bookings.toast.create_failed',
    close: onClose,
    after: onAdded,
  });

  const { studentId, subjectId, teacherId, groupId } = form.values;
  const enrolments = useOperation(
    () => (studentId ? api.students.listActiveEnrollments({ ids: [studentId], asShown: true }) : undefined),
    [studentId],
    { silent: true },
  );
  const chosen = groups.find(({ id }) => id === groupId);
  const his = enrolments.data?.[studentId]?.map(enrolment => enrolment.groupId);
  const alsoIn = chosen && otherSeats(chosen, groups, his);
  const ofSubject = groups.filter(group => group.subjectId === subjectId);
  const teacherOptions = teachers
    .filter(({ id }) => ofSubject.some(group => group.teacherId === id))
    .map(optionOf);
  const ofTeacher = ofSubject.filter(group => group.teacherId === teacherId);
  const groupOptions = endedLast(ofTeacher, t).map(group => {
    const seats = `${group.occupancyCount}/${group.capacity}`;
    return {
      ...optionOf(group),
      figures: groupState(group) === 'full' ? `${seats} · ${t('transfer.full_marker')}` : seats,
    };
  });

  return (
    <FormDialog
      form={{ ...form, error: choices.error }}
      title={t('bookings.form.title_create')}
      description={t('bookings.form.subtitle')}
      submitLabel={t('bookings.form.submit')}
      busyLabel={t('bookings.form.submitting')}
      note={groupId && <WaitingNote groupId={groupId} />}
    >
      <Field label={t('bookings.form.student_label')} required>
        <SearchSelect
          {...form.bind('studentId')}
          options={studentOptions}
          pending={pending}
          placeholder={t('bookings.form.select_student')}
        />
      </Field>
      <FieldRow>
        <Field label={t('bookings.form.subject_label')} required>
          <SearchSelect
            {...form.bind('subjectId')}
            onChange={id => form.set({ subjectId: id, teacherId: '', groupId: '' })}
            options={subjects.map(optionOf)}
            pending={pending}
            placeholder={t('bookings.form.select_subject')}
          />
        </Field>
        <Field label={t('bookings.form.teacher_label')} required>
          <SearchSelect
            {...form.bind('teacherId')}
            onChange={id => form.set({ teacherId: id, groupId: '' })}
            options={teacherOptions}
            pending={pending}
            placeholder={t('bookings.form.select_teacher')}
            disabled={!subjectId && !pending}
          />
        </Field>
      </FieldRow>
      <Field
        label={t('bookings.form.group_label')}
        required
        hint={
          alsoIn && <span className="text-warning-ink">{t('bookings.form.also_in', { groups: alsoIn })}</span>
        }
      >
        <SearchSelect
          {...form.bind('groupId')}
          options={groupOptions}
          pending={pending}
          placeholder={t('bookings.form.select_group')}
          disabled={!teacherId && !pending}
        />
      </Field>
      <Field
        label={t('bookings.form.status_label')}
        hint={
          <>
            {t('bookings.form.status_help')}
            {form.values.status === 'pending' && (
              <b className="block font-medium text-ink">{t('bookings.form.pending_help')}</b>
            )}
          </>
        }
      >
        <Select
          {...form.bind('status')}
          options={UI_STATUSES.map(value => ({ value, label: t(`bookings.form.status_${value}`) }))}
        />
      </Field>
    </FormDialog>
  );
}
