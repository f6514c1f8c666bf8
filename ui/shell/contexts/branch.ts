import { createContext, useContext } from 'react';

interface Branch {
  id: string;
  name: string;
  isDefault: boolean;
  isArchived: boolean;
}

/** The centre's branches, and the one whose data the screens show. */
export const BranchContext = createContext({
  enabled: false,
  loading: false,
  branches: [] as Branch[],
  defaultBranchId: null as string | null,
  /** The branch that the signed-in user is bound to. */
  userBranchId: null as string | null,
  scopedToBranch: false,
  /** `null` stands for all branches. */
  activeBranchId: null as string | null,
  setActiveBranchId: (_id: string | null) => {},
  reload: () => {},
  /** Pass it as `branchId` to operations that load lists. */
  branchFilter: undefined as string | undefined,
});

export const useBranch = () => useContext(BranchContext);
