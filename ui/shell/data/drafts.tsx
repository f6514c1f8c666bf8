import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useState,
  useSyncExternalStore,
} from 'react';
import { toast } from 'sonner';
import { now } from '../../../common/clock.ts';
import { Draft } from './draft.ts';

/** Where a record that saves itself stands: the page's row that it belongs to, and its place in the list there. */
interface Whereabouts {
  id: string;
  parentId: string;
  place?: number;
}

/** The fields of one record that saves itself. */
export class RecordDraft<V extends object> extends Draft<V> {
  at: Whereabouts;
  saving = false;
  savedAt?: number;
  /** Somebody has deleted the record meanwhile: what was typed waits for a decision, and is not sent. */
  lost = false;
  running?: Promise<boolean>;
  override guarded = false;
  /**
   * Answers whether it was stored. The card that shows the draft, or showed it last, provides it. `isLast` as the
   * window goes, when nobody can be asked.
   */
  save = async (_isLast?: boolean) => false;
  readonly #drafts: Drafts;
  #timer?: ReturnType<typeof setTimeout>;

  constructor(drafts: Drafts, at: Whereabouts, values: V) {
    super(values);
    this.#drafts = drafts;
    this.at = at;
  }

  protected override tell() {
    this.#drafts.keep(this);
    super.tell();
  }

  sendIn(delayMs: number) {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.send, delayMs);
  }

  send = async () => {
    clearTimeout(this.#timer);
    if (!this.isChanged || this.lost) return true;
    this.running ??= this.#saveAll().finally(() => {
      this.running = undefined;
    });
    return this.running;
  };

  override settle() {
    return this.send();
  }

  /** As the window goes: a save under way would send what was typed since only after its answer. */
  sendAtOnce = () => void (!this.lost && this.save(true));

  lose() {
    this.lost = true;
    this.tell();
  }

  discard = () => {
    [this.found, this.sent] = [this.values, []];
    this.lost = false;
    this.tell();
  };

  /** One save at a time, so that none overtakes another; what was typed meanwhile follows at once. */
  async #saveAll() {
    this.saving = true;
    this.tell();
    let stored = true;
    while (stored && this.isChanged) stored = await this.save();
    this.saving = false;
    this.savedAt = stored ? +now() : undefined;
    this.tell();
    return stored;
  }
}

/**
 * What has been typed and is not stored yet. Records that save themselves stay here when their cards and pages go, for
 * as long as their author is signed in, so that a failure loses nothing.
 */
export class Drafts {
  /** Those whose record somebody has deleted. */
  lost: readonly RecordDraft<object>[] = [];
  #shown = new Set<Draft<object>>();
  #kept = new Map<string, RecordDraft<object>>();
  #listeners = new Set<() => void>();

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  show(draft: Draft<object>) {
    this.#shown.add(draft);
    return () => {
      if (!draft.keptAs || !draft.isUnsaved) this.#shown.delete(draft);
    };
  }

  /** Half-filled when its tab or view was left. */
  left = <V extends object>(name?: string) =>
    [...this.#shown].find(draft => name && draft.keptAs === name && draft.isUnsaved) as Draft<V> | undefined;

  /** What would be lost with the page. */
  get unsaved() {
    return [...this.#shown].filter(draft => draft.guarded && draft.isUnsaved);
  }

  /** What would be lost with the window or the session: also what saves itself, and waits for its next chance. */
  get unstored() {
    return [...this.unsaved, ...this.#kept.values()];
  }

  /** For a dialog that opens: tells what would be lost with it. What stands there already outlasts it. */
  unsavedFromNow() {
    const earlier = new Set(this.#shown);
    return () => this.unsaved.filter(draft => !earlier.has(draft));
  }

  /** The person has agreed to lose it: while its page fades out, he is not asked again. */
  giveUp = () => this.#shown.clear();

  /** He has agreed to lose it with the window: nothing of it is sent any more. */
  forget = () => this.#kept.clear();

  /** The window goes, and nobody was asked: the application ends, or loads its page anew. */
  sendAtOnce = () => {
    for (const draft of this.#kept.values()) draft.sendAtOnce();
  };

  /** The record's draft as it was left, or a new one. */
  open = <V extends object>(at: Whereabouts, stored: V) =>
    (this.#kept.get(at.id) as RecordDraft<V> | undefined) ?? new RecordDraft(this, at, stored);

  has = (id: string) => this.#kept.has(id);

  keep(draft: RecordDraft<object>) {
    if (draft.isChanged) this.#kept.set(draft.at.id, draft);
    else this.#kept.delete(draft.at.id);
    if (draft.lost === this.lost.includes(draft)) return;
    this.lost = draft.lost ? [...this.lost, draft] : this.lost.filter(other => other !== draft);
    for (const listener of this.#listeners) listener();
  }

  /** Before acting on an exam or a bank. False when one of its records could not be stored, which has been told. */
  async send(parentId: string) {
    const all = new Set([...this.#shown, ...this.#kept.values()]);
    const own = [...all].filter(
      (draft): draft is RecordDraft<object> => draft instanceof RecordDraft && draft.at.parentId === parentId,
    );
    if (!own.every(draft => draft.leadToUnread())) return false;
    return (await Promise.all(own.map(draft => draft.send()))).every(Boolean);
  }

  /** Before loading: what a page sent as it was left must have arrived, or its old texts would come back. */
  settled = () => Promise.all([...this.#kept.values()].map(draft => draft.running));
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

/** The draft that a form or card shows for as long as it stands. */
export function useDraft<D extends Draft<object>>(open: (drafts: Drafts) => D) {
  const drafts = useDrafts();
  const [draft] = useState(() => open(drafts));
  useSyncExternalStore(draft.subscribe, () => draft.version);
  useEffect(() => drafts.show(draft), [drafts, draft]);
  return draft;
}

/** What the window does of itself, though not over a half-filled form: then it waits, and `why` says for what. */
export function useOnceSaved(act: () => void, why: string) {
  const drafts = useDrafts();
  const go = useEffectEvent(act);
  useEffect(() => {
    if (drafts.unstored.length === 0) return go();
    const told = toast.warning(why, { duration: Number.POSITIVE_INFINITY });
    const timer = setInterval(() => {
      if (drafts.unstored.length > 0) return;
      clearInterval(timer);
      go();
    }, 1000);
    return () => {
      toast.dismiss(told);
      clearInterval(timer);
    };
  }, [drafts, why]);
}
