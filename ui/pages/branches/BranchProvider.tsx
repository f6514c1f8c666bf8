import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { BranchContext } from '../../shell/contexts/branch.ts';
import { useSessionData, useUser } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { readStored, store } from '../../shell/data/preferences.ts';

const NO_BRANCHES = { enabled: false, branches: [], defaultBranchId: null, userBranchId: null };

export function BranchProvider({ children }: { children: ReactNode }) {
  const user = useUser();
  const { data, loading, reload } = useSessionData(loadBranches, '[BranchContext] load failed');
  /** Several users share a computer, and each has his own branch. */
  const key = `morvelo:active_branch_id:${user?.id}`;
  const [choice, setChoice] = useState(() => readStored(key));

  useEffect(() => {
    if (!data?.enabled) return;
    const { userBranchId, branches } = data;
    if (userBranchId) store(key, userBranchId);
    // An archived branch isn't chosen again when it is restored.
    setChoice(id => userBranchId ?? (branches.some(branch => branch.id === id) ? id : null));
  }, [data, key]);

  const context = useMemo(() => {
    const { enabled, branches, defaultBranchId, userBranchId } = data ?? NO_BRANCHES;
    // Valid until the branches are loaded: otherwise the first page would load the data of all branches first.
    const choiceHolds = data === undefined || branches.some(({ id }) => id === choice);
    const activeBranchId = userBranchId ?? (choiceHolds ? choice : null);
    return {
      enabled,
      loading,
      branches,
      defaultBranchId,
      userBranchId,
      scopedToBranch: userBranchId !== null,
      activeBranchId,
      branchFilter: activeBranchId ?? undefined,
      reload,
      setActiveBranchId(id: string | null) {
        if (userBranchId) return;
        store(key, id);
        setChoice(id);
      },
    };
  }, [data, loading, reload, choice, key]);

  return <BranchContext value={context}>{children}</BranchContext>;
}

async function loadBranches() {
  const [summary, branches] = await Promise.all([api.branches.summary(), api.branches.list()]);
  return { ...summary, branches };
}
