import { CircleCheck, CircleX, Clock } from 'lucide-react';

/** The desk's words for an enrolment's status. They are not the stored ones: mind the one l of `canceled`. */
export const UI_STATUSES = ['pending', 'confirmed', 'canceled'] as const;
export type UiStatus = (typeof UI_STATUSES)[number];

const STORED = { pending: 'pending', confirmed: 'active', canceled: 'cancelled' } as const;

export const toStoredStatus = (status: UiStatus) => STORED[status];

/** The column is free text, and whatever else it holds counts as pending. */
export const toUiStatus = (stored: string) =>
  UI_STATUSES.find(status => STORED[status] === stored) ?? 'pending';

const STYLES = {
  pending: { icon: Clock, variant: 'warning' },
  confirmed: { icon: CircleCheck, variant: 'success' },
  canceled: { icon: CircleX, variant: 'destructive' },
} as const;

export const subscriptionStatusStyle = (status: UiStatus) => STYLES[status];
