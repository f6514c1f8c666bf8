import type { ComponentType, ReactNode } from 'react';
import type { PermissionKey } from '../../../db/permission-catalog.ts';

/** One line of a domain's `routes.ts`. */
export interface PageRoute {
  path: string;
  /** Loaded when it is first opened: `onDemand(() => import('./GroupsPage.tsx'))`. */
  page: ComponentType;
  /** Users without it are sent to the dashboard. */
  permission?: PermissionKey;
  /** Needs no login, and is shown without sidebar and header. */
  public?: boolean;
}

/** The parts of the shell that come from a domain: `export const slots: Slots` in its `routes.ts`. */
export interface Slots {
  BranchProvider?: ComponentType<{ children: ReactNode }>;
  BranchSwitcher?: ComponentType;
  SupportButton?: ComponentType;
  NotificationsBell?: ComponentType;
  CallList?: ComponentType<CallListProps>;
}

/** The list of whom to call, in the sidebar. */
export interface CallListProps {
  /** The sidebar is folded, and has only room for icons. */
  collapsed: boolean;
  onExpand: () => void;
}
