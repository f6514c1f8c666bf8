import type { ComponentType, ReactNode } from 'react';
import type { PermissionKey } from '../../../db/permission-catalog.ts';

/** One line of a family's `routes.ts`. */
export interface PageRoute {
  path: string;
  /** Loaded when it is first opened: `lazy(() => import('./GroupsPage.tsx'))`. */
  page: ComponentType;
  /** Who lacks it is sent to the dashboard. */
  permission?: PermissionKey;
  /** Anyone may see it, and without the shell around it. */
  public?: boolean;
}

/** The places of the shell that a domain fills: `export const slots: Slots` in its `routes.ts`. */
export interface Slots {
  BranchProvider?: ComponentType<{ children: ReactNode }>;
  BranchSwitcher?: ComponentType;
  SupportButton?: ComponentType;
  NotificationsBell?: ComponentType;
}
