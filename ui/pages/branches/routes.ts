import type { Slots } from '../../shell/layout/family.ts';
import { BranchProvider } from './BranchProvider.tsx';
import { BranchSwitcher } from './BranchSwitcher.tsx';

export const slots: Slots = { BranchProvider, BranchSwitcher };
