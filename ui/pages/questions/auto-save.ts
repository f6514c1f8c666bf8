import { useEffect, useState, useSyncExternalStore } from 'react';
import { toast } from 'sonner';
import { now } from '../../../common/clock.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { recordAndChanges, type Sending } from '../../shell/data/changes.ts';
import { errToMessage } from '../../shell/data/errors.ts';
import { fieldsOver } from '../../shell/data/form.ts';
import { refreshIfOutdated } from '../../shell/data/outdated.ts';

/** What is typed and not yet stored, by its record's id. It outlives its card, so a failure loses nothing. */
const unsaved = new Map<string, Draft<unknown>>();

class Draft<V> {
  state: { values: V; dirty: boolean; saving: boolean; savedAt?: number };
  /** How the record may be stored: a save that failed has perhaps arrived all the same. */
  known: V[];
  /** Answers whether it was stored. The card that shows the draft, or showed it last, provides it. */
  store = async (_values: V) => false;
  running?: Promise<boolean>;
  readonly #id: string;
  #timer?: ReturnType<typeof setTimeout>;
  #listeners = new Set<() => void>();

  constructor(id: string, values: V) {
    this.#id = id;
    this.known = [values];
    this.state = { values, dirty: false, saving: false };
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  change(changes: Partial<V>, delayMs: number) {
    unsaved.set(this.#id, this as Draft<unknown>);
    this.#show({ values: { ...this.state.values, ...changes }, dirty: true });
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.send, delayMs);
  }

  send = async () => {
    clearTimeout(this.#timer);
    if (!this.state.dirty) return true;
    this.running ??= this.#storeUntilClean().finally(() => {
      this.running = undefined;
    });
    return this.running;
  };

  discard = () => {
    unsaved.delete(this.#id);
    this.#show({ dirty: false });
  };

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

  #show(news: Partial<typeof this.state>) {
    this.state = { ...this.state, ...news };
    for (const listener of this.#listeners) listener();
  }
}

export const hasDrafts = (records: readonly { id: string }[]) => records.some(({ id }) => unsaved.has(id));

/** Before acting on these records. False when one could not be stored, which has been told. */
export async function sendDrafts(records: readonly { id: string }[]) {
  return (await Promise.all(records.map(({ id }) => unsaved.get(id)?.send() ?? true))).every(Boolean);
}

/** Before loading: what a page sent as it was left must have arrived, or its old texts would come back. */
export const savesUnderWay = () => Promise.all([...unsaved.values()].map(draft => draft.running));

interface AutoSaveOptions<V, S> extends Sending<V, S> {
  id: string;
  initial: () => V;
  delayMs: number;
  /** With what was changed: the rest may be older than what colleagues have saved since. */
  save: (changes: Partial<S>) => Promise<unknown>;
}

/** Fields that save themselves after a pause in typing, and when they are left. */
export function useAutoSave<V extends object, S extends object = V>({
  id,
  initial,
  delayMs,
  save,
  ...sending
}: AutoSaveOptions<V, S>) {
  const { t } = useLanguage();
  const [draft] = useState(() => (unsaved.get(id) as Draft<V> | undefined) ?? new Draft(id, initial()));
  const { values, ...status } = useSyncExternalStore(draft.subscribe, () => draft.state);

  draft.store = sent =>
    save(recordAndChanges(draft.known, sent, sending)[1]).then(
      () => true,
      error => {
        refreshIfOutdated(error);
        toast.error(errToMessage(error, t), { id: 'auto-save' }); // one toast, however many pauses fail
        return false;
      },
    );

  useEffect(() => {
    const send = () => void draft.send();
    send(); // what could not be stored when it was last left
    window.addEventListener('beforeunload', send);
    return () => {
      window.removeEventListener('beforeunload', send);
      send();
    };
  }, [draft]);

  const fields = fieldsOver(values, changes => draft.change(changes, delayMs));
  return { ...fields, ...status, send: draft.send, discard: draft.discard };
}
