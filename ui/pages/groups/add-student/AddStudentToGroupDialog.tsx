import { useRef, useState } from 'react';
import { useNavigate } from 'react-router-dom';
import { todayUtc } from '../../../../common/day.ts';
import { takesGender } from '../../../../common/gender.ts';
import type { Student } from '../../../../db/schema/index.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import type { StudentInput } from '../../../../host/handlers/students.ts';
import { useBranch } from '../../../shell/contexts/branch.ts';
import { useVerticalT } from '../../../shell/contexts/language.tsx';
import { api } from '../../../shell/data/api.ts';
import { useCenterSettings } from '../../../shell/data/centre-settings.ts';
import { type NextStep, toastMessage } from '../../../shell/data/errors.ts';
import { fieldsOver, useForm } from '../../../shell/data/form.ts';
import { useAction } from '../../../shell/data/operations.ts';
import { joinedName } from '../../../shell/data/options.ts';
import { withBranch } from '../../../shell/display/tell-apart.ts';
import {
  Banner,
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  emailSlip,
  FilterPills,
} from '../../../shell/kit/index.ts';
import { DuplicatePanel, studentFaults, useDuplicates } from '../../known-students/index.ts';
import { WaitingNote } from '../WaitingNote.tsx';
import { completeRecord, tellLeftOut } from './complete-record.ts';
import { NewStudentFields, NO_STUDENT, toStudentInput } from './NewStudentFields.tsx';
import { OtherSeats } from './OtherSeats.tsx';
import { StudentPicker } from './StudentPicker.tsx';

interface AddStudentToGroupDialogProps {
  group: GroupWithRelations;
  /** Those of all branches. */
  groups: GroupWithRelations[];
  grades?: string[];
  /** For the centre's first enrolment: the message then offers the first roll call. */
  isFirst: boolean;
  onAdded: () => void;
  onClose: () => void;
}

/** At this address, the groups page opens the dialog. */
export const addStudentPath = ({ id }: { id: string }) => `/groups?enrol=${id}`;

const MODES = ['existing', 'new'] as const;

export function AddStudentToGroupDialog({
  group,
  groups,
  grades,
  isFirst,
  onAdded,
  onClose,
}: AddStudentToGroupDialogProps) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const { settings } = useCenterSettings();
  const { branchFilter } = useBranch();
  const [mode, setMode] = useState<(typeof MODES)[number]>('existing');
  const [error, setError] = useState<string>();
  const duplicates = useDuplicates({ withSeats: true });
  /** The student who was created from these values: if only the enrolment fails, the next try creates no second one. */
  const registered = useRef<{ values: typeof NO_STUDENT; student: Student }>(undefined);

  const enrol = ({ id: studentId }: Student) =>
    api.subscriptions.create({
      studentId,
      groupId: group.id,
      status: 'active',
      startDate: todayUtc(),
      endDate: null,
    });

  const next: NextStep[] = [
    { label: 'groups.add_student.next_btn', go: () => navigate(addStudentPath(group)) },
  ];
  if (isFirst) next.push({ label: 'groups.add_student.roll_call_btn', go: () => navigate('/attendance') });

  const add = useAction(
    async (student: Student, typed: Partial<StudentInput> = {}) => {
      setError(undefined);
      const known = await completeRecord(student, typed);
      await enrol(known);
      return known;
    },
    {
      tell(message) {
        setError(message);
        toastMessage(message);
      },
      done: (known, { email }, typed = {}) => ({
        key: 'groups.add_student.added',
        more: [...tellLeftOut(known, typed), ...emailSlip(known.email, email)],
        next,
      }),
      failed: 'groups.add_student.add_failed',
      close: onClose,
      after: onAdded,
    },
  );
  const form = useForm({
    initial: NO_STUDENT,
    rules: values => ({
      ...studentFaults(values, settings, t),
      fullName: !values.fullName.trim() && 'groups.add_student.name_required',
      gender: !takesGender(group, values.gender) && 'errors.group_gender_mismatch',
    }),
    record: toStudentInput,
    async save(record, _, values) {
      if (registered.current?.values !== values) {
        const input = { ...record, branchId: group.branchId ?? branchFilter };
        if (await duplicates.find(input)) return false;
        registered.current = { values, student: await api.students.create(input) };
      }
      return enrol(registered.current.student);
    },
    inline: 'and as a toast',
    done: (_, { email }) => ({ key: 'groups.add_student.created_added', more: emailSlip(email), next }),
    failed: 'groups.add_student.create_failed',
    close: onClose,
    after: onAdded,
  });
  const busy = add.busy || form.busy;
  const isWarning = duplicates.matches.length > 0;
  const createLabel = isWarning ? 'students.form.duplicate_continue_anyway' : 'groups.add_student.create_btn';

  function change(changes: Partial<typeof NO_STUDENT>) {
    form.set(changes);
    if ('phone' in changes || 'parentPhone' in changes) duplicates.forget();
  }
  function create() {
    setError(undefined);
    form.submit();
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className="max-w-[38rem]"
        onSubmit={() => mode === 'new' && !busy && !isWarning && create()}
      >
        <DialogHeader>
          <DialogTitle>{t('groups.add_student.title')}</DialogTitle>
          <DialogDescription>
            {t('groups.add_student.group_label')}{' '}
            <b dir="auto" className="font-semibold text-ink">
              {joinedName(withBranch(group), t)}
            </b>
          </DialogDescription>
        </DialogHeader>
        <DialogBody busy={busy}>
          <FilterPills
            options={MODES}
            value={mode}
            onChange={setMode}
            labelOf={it => t(`groups.add_student.${it}_btn`)}
          />
          {mode === 'existing' ? (
            <StudentPicker
              group={group}
              groups={groups}
              onAdd={add}
              isAdding={add.busyWith}
              disabled={busy}
            />
          ) : (
            <>
              <NewStudentFields fields={fieldsOver(form.values, change, form)} grades={grades} />
              {isWarning && (
                <DuplicatePanel
                  matches={duplicates.matches}
                  buttonText="groups.add_student.add_btn"
                  besideName={({ groupIds }) => (
                    <OtherSeats group={group} groups={groups} groupIds={groupIds} />
                  )}
                  onChosen={student => add(student, toStudentInput(form.values))}
                />
              )}
            </>
          )}
        </DialogBody>
        {(error ?? form.error) && (
          <div className="dialog-error">
            <Banner tone="danger">{error ?? form.error}</Banner>
          </div>
        )}
        <DialogFooter>
          <WaitingNote groupId={group.id} />
          <Button disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          {mode === 'new' && (
            <Button
              type={isWarning ? 'button' : 'submit'}
              variant="primary"
              busy={busy}
              onClick={isWarning ? create : undefined}
            >
              {t(busy ? 'groups.add_student.saving' : createLabel)}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
