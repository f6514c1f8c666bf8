import { LoaderCircle } from 'lucide-react';
import { type ReactElement, useSyncExternalStore } from 'react';
import { toast } from 'sonner';

/* Families that don't know of a change yet: messages are going out, or the user has to call them. */

const TOAST = 'sending';

const rounds = new Set<Promise<unknown>>();

/** Shows one toast for all rounds of messages, until the last one is out. */
export async function whileSending<T>(text: string, sent: Promise<T>) {
  // Sonner's own `loading` can't be closed, and covers a page's last buttons for minutes.
  toast(text, { id: TOAST, icon: <LoaderCircle className="spin" />, duration: Number.POSITIVE_INFINITY });
  rounds.add(sent);
  try {
    return await sent;
  } finally {
    rounds.delete(sent);
    if (!rounds.size) toast.dismiss(TOAST);
  }
}

/** The list beside the page: its entries by their keys. Empty after a sign-in, which loads the window again. */
let toCall: ReadonlyMap<string, ReactElement> = new Map();
const listeners = new Set<() => void>();

function setToCall(entries: typeof toCall) {
  toCall = entries;
  for (const listener of listeners) listener();
}

function listen(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useToCall = () => useSyncExternalStore(listen, () => toCall);

export const isToCall = (key: string) => toCall.has(key);

/** An entry with the same key is replaced in its place. */
export const addToCall = (key: string, entry: ReactElement) => setToCall(new Map(toCall).set(key, entry));

export const closeToCall = () => setToCall(new Map());

export const isAnyoneUntold = () => rounds.size + toCall.size > 0;

/** Resolves when all messages are out: true if nobody has to be called. */
export async function allTold() {
  await Promise.allSettled(rounds);
  return !isAnyoneUntold();
}

/** After the user has agreed to leave: he isn't asked again. */
export function forgetUntold() {
  rounds.clear();
  closeToCall();
}
