import type { UserRecord } from '../../../host/handlers/users.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { optionOf } from '../../shell/data/options.ts';
import { Field, FormDialog, Ltr, SearchSelect } from '../../shell/kit/index.ts';
import { RoleAndStatus } from './RoleAndStatus.tsx';

interface EditUserDialogProps {
  user: UserRecord;
  onSaved: () => void;
  onClose: () => void;
}

export function EditUserDialog({ user, onSaved, onClose }: EditUserDialogProps) {
  const t = useVerticalT();
  const { enabled, branches } = useBranch();
  const form = useForm({
    initial: { role: user.role, isActive: user.isActive, branchId: user.branchId ?? '' },
    async save(_, { role, isActive, branchId }) {
      if (role !== undefined) await api.users.updateRole(user.id, role);
      if (isActive !== undefined) await api.users.setActive(user.id, isActive);
      if (branchId !== undefined) await api.users.setBranch(user.id, branchId || null);
    },
    done: 'users.toast.updated',
    failed: 'users.toast.update_failed',
    close: onClose,
    after: onSaved,
  });

  return (
    <FormDialog
      form={form}
      title={t('users.edit_dialog.title')}
      description={t('users.edit_dialog.description')}
      submitLabel={t('users.edit_dialog.submit')}
      busyLabel={t('users.edit_dialog.submitting')}
    >
      <p className="font-medium">
        <Ltr>{user.email}</Ltr>
      </p>
      <RoleAndStatus form={form} />
      {enabled && user.role !== 'super_admin' && (
        <Field
          label={t('users.edit_dialog.branch_label')}
          hint={
            <>
              {t('users.edit_dialog.branch_hint')}
              <br />
              {t('users.edit_dialog.branch_hint_all')}
            </>
          }
        >
          <SearchSelect
            {...form.bind('branchId')}
            options={[
              { value: '', label: t('users.edit_dialog.branch_unscoped') },
              ...branches.map(optionOf),
            ]}
            // Shown if the user's branch isn't among the options because it is archived.
            placeholder={t('branches.badge.archived')}
          />
        </Field>
      )}
    </FormDialog>
  );
}
