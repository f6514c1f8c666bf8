import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react';
import { now } from '../../../common/clock.ts';
import { Draft } from './draft.ts';

/** `parentId` is the exam or question bank to which the record belongs. */
interface Whereabouts {
  id: string;
  parentId: string;
}

/** For a record that is saved automatically, such as an exam's question. */
class RecordDraft<V extends object> extends Draft<V> {
  readonly at: Whereabouts;
  saving = false;
  savedAt?: number;
  running?: Promise<boolean>;
  override guarded = false;
  /** Returns whether it was stored. Set by the card that shows the draft. */
  save = async () => false;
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
    if (!this.isChanged) return true;
    this.running ??= this.#saveAll().finally(() => {
      this.running = undefined;
    });
    return this.running;
  };

  override settle() {
    return this.send();
  }

  discard = () => {
    [this.base, this.sent] = [this.values, []];
    this.tell();
  };

  /** One save at a time, so that an older one can't overwrite a newer one. */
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
 * Everything that was typed and isn't stored yet. Drafts of automatically saved records stay here after their page was
 * left, so that nothing is lost if the save fails.
 */
export class Drafts {
  #shown = new Set<Draft<object>>();
  #kept = new Map<string, RecordDraft<object>>();
  #pressed = new Set<Draft<object>>();

  show(draft: Draft<object>) {
    this.#shown.add(draft);
    return () => {
      if (!draft.keptAs || !draft.isUnsaved) this.#shown.delete(draft);
    };
  }

  /** The unsaved draft that was kept under this name. */
  keptAs = <V extends object>(name?: string) =>
    [...this.#shown].find(draft => name && draft.keptAs === name && draft.isUnsaved) as Draft<V> | undefined;

  /** Drafts that would be lost if the user left the page. */
  get unsaved() {
    return [...this.#shown].filter(draft => draft.guarded && draft.isUnsaved);
  }

  /** Drafts that would be lost if the window closed or the user signed out, even those that are saved automatically. */
  get unstored() {
    return [...this.unsaved, ...this.#kept.values(), ...this.#pressed];
  }

  /** For a press that is sent until it is stored, even if its page was left. */
  async whileStoring<T>(send: () => Promise<T>) {
    const draft = new Draft({});
    this.#pressed.add(draft);
    try {
      return await draft.store(send, {});
    } finally {
      this.#pressed.delete(draft);
    }
  }

  /** Call it when a dialog opens. The function that it returns gives the unsaved drafts of the dialog alone. */
  unsavedFromNow() {
    const earlier = new Set(this.#shown);
    return () => this.unsaved.filter(draft => !earlier.has(draft));
  }

  /** After the user has agreed to lose them: he isn't asked again while the page fades out. */
  giveUp = () => this.#shown.clear();

  /** After the user has agreed to lose them with the window: they are no longer sent. */
  forget = () => {
    this.#kept.clear();
    this.#pressed.clear();
  };

  /**
   * For when the application closes or reloads the window without asking the user. Doesn't wait for the saves that are
   * under way.
   */
  sendAtOnce = () => {
    for (const draft of this.#kept.values()) draft.save();
  };

  /** The record's unsaved draft, or a new one. */
  open = <V extends object>(at: Whereabouts, stored: V) =>
    (this.#kept.get(at.id) as RecordDraft<V> | undefined) ?? new RecordDraft(this, at, stored);

  has = (id: string) => this.#kept.has(id);

  keep(draft: RecordDraft<object>) {
    if (draft.isChanged) this.#kept.set(draft.at.id, draft);
    else this.#kept.delete(draft.at.id);
  }

  /** Call it before acting on an exam or question bank. Returns false, after a message, if one of its saves failed. */
  async send(parentId: string) {
    const all = new Set([...this.#shown, ...this.#kept.values()]);
    const own = [...all].filter(
      (draft): draft is RecordDraft<object> => draft instanceof RecordDraft && draft.at.parentId === parentId,
    );
    if (!own.every(draft => draft.leadToUnreadable())) return false;
    return (await Promise.all(own.map(draft => draft.send()))).every(Boolean);
  }

  /** Await it before loading records: the saves of the page that was just left must be stored first. */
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

/** The same draft for as long as the form or card is shown. */
export function useDraft<D extends Draft<object>>(open: (drafts: Drafts) => D) {
  const drafts = useDrafts();
  const [draft] = useState(() => open(drafts));
  useSyncExternalStore(draft.subscribe, () => draft.version);
  useEffect(() => drafts.show(draft), [drafts, draft]);
  return draft;
}
