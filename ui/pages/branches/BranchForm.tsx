import type { Branch } from '../../../db/schema/branches.ts';
import type { BranchInput } from '../../../host/handlers/branches.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { Field, FormDialog, Input } from '../../shell/kit/index.ts';

interface BranchFormProps {
  /** Missing for a new branch. */
  branch?: Branch;
  onSaved: () => void;
  onClose: () => void;
}

export function BranchForm({ branch, onSaved, onClose }: BranchFormProps) {
  const { t } = useLanguage();
  const form = useForm({
    initial: {
      name: branch?.name ?? '',
      address: branch?.address ?? '',
      phone: branch?.phone ?? '',
    } satisfies BranchInput,
    rules: ({ name }) => ({ name: !name.trim() && 'branches.validation.name_required' }),
    save: (record, changes) =>
      branch ? api.branches.update(branch.id, changes) : api.branches.create(record),
    done: branch ? 'branches.toast.saved' : 'branches.toast.created',
    close: onClose,
    after: onSaved,
  });

  return (
    <FormDialog
      form={form}
      title={t(branch ? 'branches.form.edit_title' : 'branches.form.create_title')}
      submitLabel={t('branches.form.save')}
      cancelLabel={t('branches.form.cancel')}
    >
      <Field label={t('branches.form.name')} required>
        <Input {...form.bind('name')} placeholder={t('branches.form.name_placeholder')} autoFocus />
      </Field>
      <Field label={t('branches.form.address')}>
        <Input {...form.bind('address')} placeholder={t('branches.form.address_placeholder')} />
      </Field>
      <Field label={t('branches.form.phone')}>
        <Input {...form.bind('phone')} type="tel" placeholder={t('branches.form.phone_placeholder')} />
      </Field>
    </FormDialog>
  );
}
