import { useState } from 'react';
import type { Semester } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import {
  Button,
  DateInput,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  FieldRow,
  Input,
} from '../../shell/kit/index.ts';

interface SemesterFormProps {
  /** The one to edit; none to create one. */
  semester?: Semester;
  onSaved: () => void;
  onClose: () => void;
}

export function SemesterForm({ semester, onSaved, onClose }: SemesterFormProps) {
  const t = useVerticalT();
  const [name, setName] = useState(semester?.name ?? '');
  const [startDate, setStartDate] = useState(semester?.startDate ?? '');
  const [endDate, setEndDate] = useState(semester?.endDate ?? '');

  const save = useAction(
    async () => {
      if (!name.trim()) refuse('semesters.validation.name_required');
      if (startDate && endDate && endDate < startDate) refuse('semesters.validation.end_after_start');
      const values = { name, startDate, endDate, status: semester?.status ?? 'active' };
      await (semester ? api.semesters.update(semester.id, values) : api.semesters.create(values));
      onSaved();
    },
    {
      done: semester ? 'semesters.toast.updated' : 'semesters.toast.created',
      failed: 'semesters.toast.save_failed',
      close: onClose,
    },
  );

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>
            {t(semester ? 'semesters.form.title_edit' : 'semesters.form.title_create')}
          </DialogTitle>
          <DialogDescription>{t('semesters.form.subtitle')}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Field label={t('semesters.form.name_label')} required>
            <Input value={name} onChange={setName} autoFocus />
          </Field>
          <FieldRow>
            <Field label={t('semesters.form.start_date_label')} required>
              <DateInput value={startDate} onChange={setStartDate} />
            </Field>
            <Field label={t('semesters.form.end_date_label')} required>
              <DateInput value={endDate} onChange={setEndDate} />
            </Field>
          </FieldRow>
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button variant="primary" onClick={save} busy={save.busy}>
            {t(save.busy ? 'common.saving' : 'common.save')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
