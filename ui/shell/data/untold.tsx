import { LoaderCircle } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { toast } from 'sonner';
import type { findMisled } from '../../../host/lib/lessons/expectations.ts';
import { readStoredJson, store } from './preferences.ts';

/* Families that don't know of something yet: messages are going out, or the user has to call them. */

const TOAST = 'sending';

const rounds = new Set<Promise<unknown>>();

/** Until the messages are out, leaving asks. A `text` is shown as one toast for all rounds, its first line as the title. */
export async function whileSending<T>(sent: Promise<T>, text?: string) {
  // Sonner's own `loading` can't be closed, and covers a page's last buttons for minutes.
  if (text) {
    const [title, description] = text.split('\n');
    const icon = <LoaderCircle className="spin" />;
    toast(title, { id: TOAST, description, icon, duration: Number.POSITIVE_INFINITY });
  }
  rounds.add(sent);
  stayAwake();
  try {
    return await sent;
  } finally {
    rounds.delete(sent);
    if (!rounds.size) toast.dismiss(TOAST);
  }
}

/** Behind a limit per minute, a round takes long enough for the computer to fall asleep, and the rest heard too late. */
async function stayAwake() {
  const lock = await navigator.wakeLock.request('screen').catch(() => undefined); // refused if the battery is low
  await allSent();
  await lock?.release();
}

// Minimising the window ends the lock.
document.addEventListener('visibilitychange', () => isSending() && stayAwake());

export const isSending = () => rounds.size > 0;

export const allSent = () => Promise.allSettled(rounds).then(() => true);

/** What this computer keeps of a lesson whose families have to be called. */
export interface KeptLesson {
  groupId: string;
  groupName: string;
  /** Its day in the weekly schedule. */
  originalDate: string;
  /** The only students whose families count; missing if all do. */
  studentIds?: string[];
}

export interface ToCall extends KeptLesson {
  /** When it came on the list, in milliseconds since the window was loaded. */
  changedAt: number;
  /** Undefined until the families are found out, which waits for the last message; null if they can't be now. */
  found?: Awaited<ReturnType<typeof findMisled>> | null;
}

let place = '';
/** The latest change first. */
let kept: readonly ToCall[] = [];
/** The list in the sidebar: those whose families aren't being told any more. */
let toCall: readonly ToCall[] = [];
const listeners = new Set<() => void>();

export const getToCall = () => toCall;

/** Begins with what this computer has kept for the centre, whoever was signed in. */
export function resumeToCall(centreId: string) {
  place = `morvelo_to_call_${centreId}`;
  const lessons = readStoredJson<KeptLesson[]>(place) ?? [];
  const changedAt = performance.now();
  changeToCall(() => lessons.map(lesson => ({ ...lesson, changedAt })));
  return kept;
}

/** Leaves out lessons without families to call. */
export function changeToCall(change: (kept: readonly ToCall[]) => readonly ToCall[]) {
  kept = change(kept).filter(({ found }) => found?.misled.length !== 0);
  toCall = kept.filter(({ found }) => found !== undefined);
  store(place, JSON.stringify(kept.map(({ found, changedAt, ...lesson }): KeptLesson => lesson)));
  for (const listener of listeners) listener();
}

function listen(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useToCall = () => useSyncExternalStore(listen, getToCall);
