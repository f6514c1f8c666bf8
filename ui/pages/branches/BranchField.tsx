import { useState } from 'react';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Field, Select, type SelectProps } from '../../shell/kit/index.ts';

/** The branch that is preselected for a new student or group. */
export function useInitialBranch() {
  const { activeBranchId, defaultBranchId } = useBranch();
  return activeBranchId ?? defaultBranchId;
}

/** Users who are bound to a branch can't move a record out of it, but can add one without a branch to theirs. */
export function BranchField({ error, ...field }: Omit<SelectProps, 'options'> & { error?: string }) {
  const { t } = useLanguage();
  const { branches, scopedToBranch, userBranchId } = useBranch();
  // Not the current value: the field would be disabled by the user's own choice, and lose the focus.
  const [hadBranch] = useState(field.value !== '');
  if (branches.length < 2) return null;
  const isArchived = field.value !== '' && branches.every(({ id }) => id !== field.value);
  const isFixed = scopedToBranch && hadBranch;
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
