import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { BranchContext } from '../../shell/contexts/branch.ts';
import { useSessionData, useUser } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { readStored, store } from '../../shell/data/preferences.ts';

const CHOICE_KEY = 'morvelo:active_branch_id';
/** The user who chose the branch: on a shared computer, the next one begins with all branches. */
const CHOOSER_KEY = 'morvelo:active_branch_of';

const NO_BRANCHES = { enabled: false, branches: [], defaultBranchId: null, userBranchId: null };

export function BranchProvider({ children }: { children: ReactNode }) {
  const user = useUser();
  const { data, loading, reload } = useSessionData(loadBranches, '[BranchContext] load failed');
  const [choice, setChoice] = useState(() =>
    user && readStored(CHOOSER_KEY) === user.id ? readStored(CHOICE_KEY) : null,
  );

  useEffect(() => {
    if (!data?.enabled) return;
    const { userBranchId, branches } = data;
    if (userBranchId) remember(userBranchId, user?.id);
    // An archived branch isn't chosen again when it is restored.
    setChoice(id => userBranchId ?? (branches.some(branch => branch.id === id) ? id : null));
  }, [data, user]);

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
        remember(id, user?.id);
        setChoice(id);
      },
    };
  }, [data, loading, reload, choice, user]);

  return <BranchContext value={context}>{children}</BranchContext>;
}

function remember(branchId: string | null, userId = '') {
  store(CHOICE_KEY, branchId);
  store(CHOOSER_KEY, userId);
}

async function loadBranches() {
  const [summary, branches] = await Promise.all([api.branches.summary(), api.branches.list()]);
  return { ...summary, branches };
}
