import { useNavigate } from 'react-router-dom';
import type { Semester } from '../../../../db/schema/index.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import { useVerticalT, type VerticalT } from '../../../shell/contexts/language.tsx';
import { useAuthz } from '../../../shell/contexts/session.tsx';
import { api } from '../../../shell/data/api.ts';
import { useForm } from '../../../shell/data/form.ts';
import { useOperation } from '../../../shell/data/operations.ts';
import { isOver, leavesBefore } from '../../../shell/data/options.ts';
import { whileSending } from '../../../shell/data/untold.tsx';
import { isolated, listTraits } from '../../../shell/display/format.ts';
import { formatDay } from '../../../shell/display/instants.ts';
import { Caveat, Field, FieldRow, FormDialog, Input, NumberInput, Select } from '../../../shell/kit/index.ts';
import { BranchField, useInitialBranch } from '../../branches/index.ts';
import { isConnectedTo } from '../../meetings/index.ts';
import { addStudentPath } from '../add-student/AddStudentToGroupDialog.tsx';
import { useTellArchived } from '../archived.ts';
import { useNameUntold } from '../untold.tsx';
import { countWaiting, useLeadToWaiting } from '../waiting.ts';
import { CatalogueFields, type Named } from './CatalogueFields.tsx';
import { detectScheduleConflicts, findOnZoom, getsMeeting, isIncomplete, validateBasics } from './checks.ts';
import { DeliveryModeSection } from './DeliveryModeSection.tsx';
import { changesHours, changesWeek, tellCreated, tellUpdated } from './outcome.ts';
import { tellConflicts } from './refusals.ts';
import { ScheduleSection } from './ScheduleSection.tsx';
import { type GroupRecord, nextDuplicateName, RECORD_PARTS, toRecord, valuesOf } from './values.ts';

interface GroupFormDialogProps {
  /** The group to edit or copy. Missing for a new one. */
  source?: GroupWithRelations;
  asCopy?: boolean;
  /** After saving, offers to add students. */
  leadsToStudents?: boolean;
  /** Of all branches. */
  groups: GroupWithRelations[];
  semesters: Semester[];
  subjects: Named[];
  onSaved: () => void;
  onClose: () => void;
}

export function GroupFormDialog({
  source,
  asCopy,
  leadsToStudents,
  groups,
  semesters,
  subjects,
  onSaved,
  onClose,
}: GroupFormDialogProps) {
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  const branchId = useInitialBranch();
  const navigate = useNavigate();
  const nameUntold = useNameUntold();
  const tellArchived = useTellArchived();
  const leadToWaiting = useLeadToWaiting();
  const isNew = !source || asCopy;
  const { data: isZoomConnected } = useOperation(() => (isNew ? isConnectedTo('zoom') : undefined), [isNew], {
    silent: true,
  });

  /** Along with the group as it is stored, for what depends on it. */
  function valuesFrom(stored?: GroupWithRelations) {
    const name = stored && nextDuplicateName(stored.name, groups);
    const ofNew = isNew && { name, branchId: stored?.branchId ?? branchId };
    return { ...valuesOf({ ...stored, ...ofNew }), stored };
  }

  /** The group's own may be archived, and is newer than the list if a colleague has changed its days. */
  const chosenTerm = ({ semesterId }: GroupRecord, stored?: GroupWithRelations) =>
    [stored?.semester, ...semesters].find(term => term?.id === semesterId);

  async function save(
    record: GroupRecord,
    changes: Partial<GroupRecord>,
    { stored }: ReturnType<typeof valuesFrom>,
  ) {
    const edited = isNew ? undefined : stored;
    const others = (await api.groups.list({ asShown: true })).filter(({ id }) => id !== edited?.id);
    const semester = chosenTerm(record, stored);
    const conflicts = detectScheduleConflicts({ ...record, semester }, others, edited);
    if (conflicts.length > 0) {
      tellConflicts(conflicts, t);
      return false;
    }
    if (!edited) return { saved: await api.groups.create(record), waiting: 0 };
    // The families of a group that goes online are told before it answers.
    const saved = await whileSending(api.groups.update(edited.id, changes));
    return { saved, waiting: changesHours(saved, edited) ? await countWaiting(saved) : 0 };
  }

  const form = useForm({
    initial: valuesFrom(source),
    stored: source && (async () => valuesFrom((await api.groups.get(source.id)) ?? source)),
    rules: values =>
      validateBasics(toRecord(values), isZoomConnected, isNew ? 0 : values.stored?.occupancyCount),
    checkedIfChanged: isNew ? [] : ['capacity'], // members' extra seats can overfill a group
    record: toRecord,
    together: RECORD_PARTS,
    save,
    done({ saved, waiting: count }, { stored, status }) {
      if (!stored || isNew)
        return tellCreated(saved, t, leadsToStudents ? () => navigate(addStudentPath(saved)) : undefined);
      const archived = status === 'inactive' && tellArchived(saved);
      if (archived) return archived;
      const updated = tellUpdated(saved, stored, t);
      if (!count) return updated;
      const more = [{ key: 'groups.toast.old_hours_wanted' as const, params: { count } }];
      return leadToWaiting(saved, { ...updated, more, tone: 'warning' });
    },
    failed: 'groups.toast.save_failed',
    close: onClose,
    after({ saved }) {
      if ('untold' in saved) {
        const mode = t(`groups.form.delivery_mode_${saved.deliveryMode}`);
        nameUntold(t('groups.form.untold', { mode }), saved.untold);
      }
      return onSaved();
    },
  });

  const record = toRecord(form.values);
  const { stored, teacherId } = form.values;
  const { data: teacher } = useOperation(
    () => (seesPay && teacherId ? api.teachers.get(teacherId) : undefined),
    [seesPay, teacherId],
    { silent: true },
  );
  const edited = isNew ? undefined : stored;
  const semester = chosenTerm(record, stored);
  const isUntold = edited && edited.occupancyCount > 0 && changesWeek(record, edited);
  const makesMeeting = getsMeeting(record, isZoomConnected);
  const onZoom = makesMeeting && findOnZoom({ ...record, semester }, groups);
  return (
    <FormDialog
      form={form}
      size="lg"
      title={t(isNew ? 'groups.form.title_create' : 'groups.form.title_edit')}
      description={t('groups.form.subtitle')}
      submitLabel={t(isNew ? 'groups.form.submit_create' : 'groups.form.submit_update')}
      submitDisabled={isIncomplete(record, isZoomConnected)}
    >
      <Field label={t('groups.form.name_label')} required hint={t('groups.form.name_help')}>
        <Input {...form.bind('name')} autoFocus placeholder={t('groups.form.name_placeholder')} />
      </Field>
      <FieldRow>
        <Field
          label={t('groups.form.capacity_label')}
          required
          hint={!isNew && t('groups.form.current_students_help', { count: stored?.occupancyCount ?? 0 })}
        >
          <NumberInput {...form.bind('capacity')} min={1} />
        </Field>
        <Field
          label={t('groups.form.monthly_fee_label')}
          hint={
            teacher?.commissionType === 'percent' &&
            edited?.monthlyFeeEgp &&
            record.monthlyFeeEgp !== edited.monthlyFeeEgp ? (
              <Caveat>{t('groups.form.fee_changed')}</Caveat>
            ) : (
              t('groups.form.monthly_fee_help')
            )
          }
        >
          <NumberInput
            {...form.bind('monthlyFeeEgp')}
            unit="egp"
            held
            min={0}
            placeholder={t('groups.form.monthly_fee_placeholder')}
          />
        </Field>
        <CatalogueFields
          form={form}
          source={stored}
          semesters={semesters}
          subjects={subjects}
          semesterWarning={describeSemester(semester, edited, t)}
          formerTeacherId={edited?.teacherId}
        />
        <Field label={t('groups.form.gender_label')} required>
          <Select
            {...form.bind('gender')}
            options={GENDERS.map(value => ({ value, label: t(`groups.form.gender_${value}`) }))}
          />
        </Field>
      </FieldRow>
      <ScheduleSection form={form} isUntold={isUntold} getsMeeting={makesMeeting} />
      <DeliveryModeSection
        form={form}
        getsMeeting={makesMeeting}
        onZoom={onZoom ? listTraits(onZoom.name, onZoom.teacher?.name) : undefined}
      />
      <FieldRow>
        {form.values.deliveryMode !== 'online' && (
          <Field label={t('groups.form.location_label')} hint={t('groups.form.location_help')}>
            <Input {...form.bind('location')} placeholder={t('groups.form.location_placeholder')} />
          </Field>
        )}
        <Field label={t('groups.form.status_label')}>
          <Select
            {...form.bind('status')}
            options={STATUSES.map(value => ({ value, label: t(`groups.form.status_${value}`) }))}
          />
        </Field>
        <BranchField {...form.bind('branchId')} />
      </FieldRow>
    </FormDialog>
  );
}

const GENDERS = ['mixed', 'male', 'female'] as const;
const STATUSES = ['active', 'inactive'] as const;

/** What the semester means for a new group, or for the `group` that is edited. */
function describeSemester(
  semester: GroupWithRelations['semester'] | undefined,
  group: GroupWithRelations | undefined,
  t: VerticalT,
) {
  if (!semester) return;
  if (isOver({ semester }))
    return t('groups.form.semester_over', { date: isolated(formatDay(semester.endDate)) });
  if (!group || semester.id === group.semesterId) return;
  const lastDay = leavesBefore(group, { semester });
  if (lastDay) return t('groups.form.semester_left', { date: isolated(formatDay(lastDay)) });
  if (!isOver(group) || !group.occupancyCount) return;
  return t('groups.form.semester_kept', { count: group.occupancyCount });
}
