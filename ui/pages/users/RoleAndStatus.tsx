import { Fragment } from 'react';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, FieldRow, Select } from '../../shell/kit/index.ts';
import { ASSIGNABLE_ROLES, roleOptions } from './roles.ts';

interface Standing {
  role: StaffRole;
  isActive: boolean;
}

export function RoleAndStatus({
  form,
}: {
  form: { values: Standing; set(changes: Partial<Standing>): void };
}) {
  const { t } = useLanguage();
  const { role, isActive } = form.values;
  const isOwner = role === 'super_admin';
  // The text in the owner's role field is too long for half a row.
  const Row = isOwner ? Fragment : FieldRow;
  return (
    <Row>
      <Field label={t('users.add_dialog.role_label')}>
        <Select
          value={role}
          onChange={chosen => form.set({ role: chosen as StaffRole })}
          options={
            isOwner
              ? [{ value: role, label: t('users.edit_dialog.owner_locked') }]
              : roleOptions(ASSIGNABLE_ROLES, t)
          }
          disabled={isOwner}
        />
      </Field>
      <Field label={t('users.add_dialog.status_label')}>
        <Select
          value={isActive ? 'active' : 'disabled'}
          onChange={status => form.set({ isActive: status === 'active' })}
          options={[
            { value: 'active', label: t('users.status.active') },
            { value: 'disabled', label: t('users.status.disabled') },
          ]}
        />
      </Field>
    </Row>
  );
}
