import { flushSync } from 'react-dom';
import { Controls } from '../kit/fields/controls.ts';
import { changesOf, differ, recordAndChanges, type Sending } from './changes.ts';

type Save<V, R, S> = (record: S, changes: Partial<S>, values: V) => Promise<R | false>;

/** The values of a form, compared with the stored ones, and its controls. */
export class Draft<V extends object> {
  /** The values that were last loaded. */
  initial: V;
  values: V;
  /** The user's changes are compared with these values. A field that is changed back to them counts as unchanged. */
  base: V;
  /** The values of unconfirmed saves: one that failed may have been stored nevertheless. */
  sent: V[] = [];
  /** The save under way, with the load that it waits for. */
  storing?: Promise<unknown>;
  /** Loads the record that is edited, and follows it. */
  load?: () => Promise<void>;
  #loading?: Promise<void>;
  readonly controls = new Controls();
  /** Opens the tab on which the controls are. */
  show?: () => void;
  /** Whether the user is asked before leaving the page with unsaved input. */
  guarded = true;
  /** If its tab or view is left with unsaved input, the draft is kept under this name while the page is open. */
  keptAs?: string;
  version = 0;
  /** For each save under way, the values that were sent, and those with which they were compared. */
  readonly #underWay = new Map<V, V[]>();
  #listeners = new Set<() => void>();

  constructor(values: V) {
    this.initial = values;
    this.values = values;
    this.base = values;
  }

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  protected tell() {
    this.version++;
    for (const listener of this.#listeners) listener();
  }

  get isChanged() {
    return [this.base, ...this.sent].some(known => differ(known, this.values));
  }

  get isUnsaved() {
    return this.isChanged || this.controls.haveUnreadable;
  }

  /** Everything that was typed is being saved. While the save waits for the load, it has taken no values yet. */
  get isOnItsWay() {
    const isIncluded = this.#underWay.size === 0 || this.sent.at(-1) === this.values;
    return this.storing !== undefined && isIncluded && !this.controls.haveUnreadable;
  }

  change(changes: Partial<V>) {
    this.values = { ...this.values, ...changes };
    this.tell();
  }

  /** Shows newly loaded values, except in fields that the user has changed. */
  follow(stored: V, together?: PropertyKey[][]) {
    const known = [this.base, ...this.sent, ...this.#underWay.values().toArray().flat()];
    const typed = changesOf(known, this.values, together as (keyof V)[][]);
    // A stored value that equals what was typed or sent here isn't a colleague's change.
    const isOwn = (name: keyof V) =>
      [this.values, ...this.sent].some(own => !differ(own[name], stored[name]));
    const typedOver = Object.keys(typed).filter(name => !isOwn(name as keyof V));
    const last = [this.values, this.base];
    this.values = { ...stored, ...typed };
    this.base = {
      ...stored,
      ...Object.fromEntries(typedOver.map(name => [name, this.base[name as keyof V]])),
    };
    this.sent = this.sent.filter(sent => this.#underWay.has(sent));
    if (differ(last, [this.values, this.base])) this.tell();
  }

  /** Loads only once, unless that has failed. */
  loaded() {
    this.#loading ??= this.load?.().catch(error => {
      this.#loading = undefined;
      throw error;
    });
    return this.#loading;
  }

  /** Resolves after the save that is under way. */
  settle(): Promise<unknown> | undefined {
    return this.storing;
  }

  /** Discards what was typed. */
  restart = () => {
    [this.base, this.sent] = [this.values, []];
    this.follow(this.initial);
  };

  /** `save` returns false if it sent nothing. */
  async store<R, S extends object>(save: Save<V, R, S>, sending: Sending<V, S>) {
    const storing = this.#send(save, sending);
    this.storing = storing;
    try {
      return await storing;
    } finally {
      this.storing = undefined;
    }
  }

  async #send<R, S extends object>(save: Save<V, R, S>, sending: Sending<V, S>) {
    if (this.load) await this.loaded();
    const { values } = this;
    const known = [this.base, ...this.sent];
    const sendable = recordAndChanges(known, values, sending);
    this.sent = [...this.sent, values];
    this.#underWay.set(values, known);
    try {
      const answer = await save(...sendable, values);
      if (answer === false) this.sent = this.sent.filter(sent => sent !== values);
      else [this.base, this.sent] = [{ ...this.base, ...changesOf(known, values) }, []];
      this.tell();
      return answer;
    } finally {
      this.#underWay.delete(values);
    }
  }

  /** Call it before using the values. If a control can't read its text, focuses that control and returns false. */
  leadToUnreadable = () => {
    if (!this.controls.haveUnreadable) return true;
    flushSync(() => this.show?.());
    this.controls.leadToFault();
    return false;
  };
}
