import { createContext, type ReactNode, useContext, useState } from 'react';
import { now } from '../../../common/clock.ts';

/** Where a record that saves itself stands: the page's row that it belongs to, and its place in the list there. */
interface Whereabouts {
  id: string;
  parentId: string;
  place?: number;
}

interface DraftState<V> {
  values: V;
  dirty: boolean;
  saving: boolean;
  savedAt?: number;
  /** Somebody has deleted the record meanwhile: what was typed waits for a decision, and is not sent. */
  lost?: boolean;
}

/** The fields of one record that saves itself. */
export class Draft<V> {
  state: DraftState<V>;
  /** How the record may be stored: a save that failed has perhaps arrived all the same. */
  known: V[];
  /** Answers whether it was stored. The card that shows the draft, or showed it last, provides it. */
  store = async (_values: V) => false;
  running?: Promise<boolean>;
  at: Whereabouts;
  readonly #drafts: Drafts;
  #timer?: ReturnType<typeof setTimeout>;
  #listeners = new Set<() => void>();

  constructor(drafts: Drafts, at: Whereabouts, values: V) {
    this.#drafts = drafts;
    this.at = at;
    this.known = [values];
    this.state = { values, dirty: false, saving: false };
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  change(changes: Partial<V>, delayMs: number) {
    this.#show({ values: { ...this.state.values, ...changes }, dirty: true });
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.send, delayMs);
  }

  /** Shows what has been stored elsewhere. */
  follow(values: V) {
    this.known = [values];
    this.#show({ values });
  }

  send = async () => {
    clearTimeout(this.#timer);
    if (!this.state.dirty || this.state.lost) return true;
    this.running ??= this.#storeUntilClean().finally(() => {
      this.running = undefined;
    });
    return this.running;
  };

  /** As the window closes: a save under way would send what was typed since only after its answer. */
  sendAtOnce = () => void (this.running ? this.store(this.state.values) : this.send());

  lose = () => this.#show({ lost: true });
  discard = () => this.#show({ dirty: false, lost: false });

  /** One save at a time, so that none overtakes another; what was typed meanwhile follows at once. */
  async #storeUntilClean() {
    this.#show({ saving: true });
    let stored = true;
    while (stored && this.state.dirty) {
      const sent = this.state.values;
      this.known.push(sent);
      stored = await this.store(sent);
      if (stored) this.known = [sent];
      if (stored && this.state.values === sent) this.discard();
    }
    this.#show({ saving: false, savedAt: stored ? +now() : undefined });
    return stored;
  }

  #show(news: Partial<DraftState<V>>) {
    this.state = { ...this.state, ...news };
    this.#drafts.keep(this as Draft<unknown>);
    for (const listener of this.#listeners) listener();
  }
}

/**
 * What has been typed into records that save themselves and is not stored yet. Cards and pages come and go; it stays
 * as long as its author is signed in, so that a failure loses nothing.
 */
export class Drafts {
  /** Those whose record somebody has deleted. */
  lost: readonly Draft<unknown>[] = [];
  #unsaved = new Map<string, Draft<unknown>>();
  #listeners = new Set<() => void>();

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /** The record's draft as it was left, or a new one. */
  open = <V,>(at: Whereabouts, initial: () => V) =>
    (this.#unsaved.get(at.id) as Draft<V> | undefined) ?? new Draft(this, at, initial());

  has = (id: string) => this.#unsaved.has(id);

  keep(draft: Draft<unknown>) {
    const { dirty, lost = false } = draft.state;
    if (dirty) this.#unsaved.set(draft.at.id, draft);
    else this.#unsaved.delete(draft.at.id);
    if (lost === this.lost.includes(draft)) return;
    this.lost = lost ? [...this.lost, draft] : this.lost.filter(other => other !== draft);
    for (const listener of this.#listeners) listener();
  }

  /** Before acting on an exam or a bank. False when one of its records could not be stored, which has been told. */
  async send(parentId: string) {
    const own = [...this.#unsaved.values()].filter(({ at }) => at.parentId === parentId);
    return (await Promise.all(own.map(draft => draft.send()))).every(Boolean);
  }

  /** Before loading: what a page sent as it was left must have arrived, or its old texts would come back. */
  settled = () => Promise.all([...this.#unsaved.values()].map(draft => draft.running));
}

const DraftsContext = createContext<Drafts | null>(null);

export function useDrafts() {
  const drafts = useContext(DraftsContext);
  if (!drafts) throw new Error('useDrafts must be used inside <DraftsProvider>');
  return drafts;
}

export function DraftsProvider({ children }: { children: ReactNode }) {
  const [drafts] = useState(() => new Drafts());
  return <DraftsContext value={drafts}>{children}</DraftsContext>;
}
