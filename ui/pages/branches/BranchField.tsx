import { useState } from 'react';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, Select, type SelectProps } from '../../shell/kit/index.ts';

/** Where a new record begins: in the branch that the header shows. */
export function useBranchOfNew() {
  const { activeBranchId, defaultBranchId } = useBranch();
  return activeBranchId ?? defaultBranchId;
}

/**
 * The branch of a student or a group, where there are several. Whoever is bound to one moves nothing out of it, but may
 * take in what belongs to none.
 */
export function BranchField({ error, ...field }: Omit<SelectProps, 'options'> & { error?: string }) {
  const { t } = useLanguage();
  const { branches, scopedToBranch, userBranchId } = useBranch();
  // Not what was just chosen: the field would take no more presses, and the focus would be gone.
  const [belongs] = useState(field.value !== '');
  if (branches.length < 2) return null;
  const isArchived = field.value !== '' && branches.every(({ id }) => id !== field.value);
  const isFixed = scopedToBranch && belongs;
  const options = branches
    .filter(({ id }) => isFixed || !scopedToBranch || id === userBranchId)
    .map(({ id, name }) => ({ value: id, label: <bdi>{name}</bdi> }));
  return (
    <Field
      label={t('branches.switcher_label')}
      hint={isFixed ? t('branches.manager_lock_hint') : undefined}
      error={error}
    >
      <Select
        {...field}
        options={options}
        placeholder={t(isArchived ? 'branches.badge.archived' : 'branches.none')}
        disabled={isFixed}
      />
    </Field>
  );
}
