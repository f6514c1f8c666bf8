import { CircleCheck, CircleX, Clock } from 'lucide-react';

/** The screens' names for an enrolment's status. The stored ones differ: `canceled` is stored as `cancelled`. */
export const UI_STATUSES = ['pending', 'confirmed', 'canceled'] as const;
export type UiStatus = (typeof UI_STATUSES)[number];

const STORED = { pending: 'pending', confirmed: 'active', canceled: 'cancelled' } as const;

export const toStoredStatus = (status: UiStatus) => STORED[status];

/** The column is free text: unknown values count as pending. */
export const toUiStatus = (stored: string) =>
  UI_STATUSES.find(status => STORED[status] === stored) ?? 'pending';

const STYLES = {
  pending: { icon: Clock, variant: 'warning' },
  confirmed: { icon: CircleCheck, variant: 'success' },
  canceled: { icon: CircleX, variant: 'destructive' },
} as const;

export const subscriptionStatusStyle = (status: UiStatus) => STYLES[status];
