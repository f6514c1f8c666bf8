import type { Slots } from '../../shell/layout/domain.ts';
import { BranchProvider } from './BranchProvider.tsx';
import { BranchSwitcher } from './BranchSwitcher.tsx';

export const slots: Slots = { BranchProvider, BranchSwitcher };
