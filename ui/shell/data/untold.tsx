import { LoaderCircle } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { toast } from 'sonner';
import type { findMisled } from '../../../host/lib/lessons/expectations.ts';

/* Families that don't know of something yet: messages are going out, or the user has to call them. */

const TOAST = 'sending';

const rounds = new Set<Promise<unknown>>();

/** Until the messages are out, leaving asks. A `text` is shown as one toast for all rounds. */
export async function whileSending<T>(sent: Promise<T>, text?: string) {
  // Sonner's own `loading` can't be closed, and covers a page's last buttons for minutes.
  if (text)
    toast(text, { id: TOAST, icon: <LoaderCircle className="spin" />, duration: Number.POSITIVE_INFINITY });
  rounds.add(sent);
  try {
    return await sent;
  } finally {
    rounds.delete(sent);
    if (!rounds.size) toast.dismiss(TOAST);
  }
}

export const isSending = () => rounds.size > 0;

export const allSent = () => Promise.allSettled(rounds).then(() => true);

/** A lesson whose families have to be called. */
export interface ToCall {
  groupId: string;
  groupName: string;
  /** Its day in the weekly schedule. */
  originalDate: string;
  /** False: the user tells the families himself, so only those count whom an earlier message misleads. */
  notify: boolean;
  /** When it was changed here, in milliseconds since the window was loaded. */
  changedAt: number;
  /** Missing if the families can't be found out now. */
  found?: Awaited<ReturnType<typeof findMisled>>;
}

/** The list in the sidebar, the latest change first. Empty after a sign-in, which loads the window again. */
let toCall: readonly ToCall[] = [];
const listeners = new Set<() => void>();

export const getToCall = () => toCall;

/** Leaves out lessons without families to call. */
export function setToCall(lessons: typeof toCall) {
  toCall = lessons.filter(({ found }) => found?.misled.length !== 0);
  for (const listener of listeners) listener();
}

function listen(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useToCall = () => useSyncExternalStore(listen, getToCall);

/** After the user has agreed to leave: he isn't asked again. */
export function forgetUntold() {
  rounds.clear();
  setToCall([]);
}
