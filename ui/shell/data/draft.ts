import { flushSync } from 'react-dom';
import { Controls } from '../kit/fields/controls.ts';
import { changesOf, differ, recordAndChanges, type Sending } from './changes.ts';

/** What is typed over stored values, and the controls that it is typed into. */
export class Draft<V extends object> {
  /** As it was last loaded. */
  initial: V;
  values: V;
  /** As the person found them: what was typed and restored is no change. */
  found: V;
  /** By saves that failed, and have perhaps arrived all the same. */
  sent: V[] = [];
  /** The save under way. */
  storing?: Promise<unknown>;
  readonly controls = new Controls();
  /** What its card is called, on a page with a button that saves something else. */
  title?: string;
  /** Brings the controls into view, where they stand on one of several tabs. */
  show?: () => void;
  /** Whoever leaves the page is asked first. */
  guarded = true;
  /** Half-filled, it outlasts its tab or view under this name, for as long as the page is open. */
  keptAs?: string;
  version = 0;
  /** The saves under way, each with what was known as it was sent. */
  readonly #underWay = new Map<V, V[]>();
  #listeners = new Set<() => void>();

  constructor(values: V) {
    this.initial = values;
    this.values = values;
    this.found = values;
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
    return [this.found, ...this.sent].some(known => differ(known, this.values));
  }

  get isUnsaved() {
    return this.isChanged || this.controls.haveUnread;
  }

  /** All that was typed is being saved. */
  get isOnItsWay() {
    return this.storing !== undefined && this.sent.at(-1) === this.values && !this.controls.haveUnread;
  }

  change(changes: Partial<V>) {
    this.values = { ...this.values, ...changes };
    this.tell();
  }

  /** Shows what is stored now, but for what was typed. */
  follow(stored: V, together?: PropertyKey[][]) {
    const known = [this.found, ...this.sent, ...this.#underWay.values().toArray().flat()];
    const typed = changesOf(known, this.values, together as (keyof V)[][]);
    // What is stored as it was typed or sent is no colleague's change.
    const isOwn = (name: keyof V) =>
      [this.values, ...this.sent].some(own => !differ(own[name], stored[name]));
    const found = Object.keys(typed).filter(name => !isOwn(name as keyof V));
    const last = [this.values, this.found];
    this.values = { ...stored, ...typed };
    this.found = { ...stored, ...Object.fromEntries(found.map(name => [name, this.found[name as keyof V]])) };
    this.sent = this.sent.filter(sent => this.#underWay.has(sent));
    if (differ(last, [this.values, this.found])) this.tell();
  }

  /** Resolves once nothing of it is under way. */
  settle(): Promise<unknown> | undefined {
    return this.storing;
  }

  /** Gives up what was typed. */
  restart = () => {
    [this.found, this.sent] = [this.values, []];
    this.follow(this.initial);
  };

  /** By a `save` that answers false when it has sent nothing. */
  async store<R, S extends object>(
    save: (record: S, changes: Partial<S>, values: V) => Promise<R | false>,
    sending: Sending<V, S>,
  ) {
    const { values } = this;
    const known = [this.found, ...this.sent];
    const sendable = recordAndChanges(known, values, sending);
    this.sent = [...this.sent, values];
    const storing = save(...sendable, values);
    this.storing = storing;
    this.#underWay.set(values, known);
    try {
      const answer = await storing;
      if (answer === false) this.sent = this.sent.filter(sent => sent !== values);
      else [this.found, this.sent] = [{ ...this.found, ...changesOf(known, values) }, []];
      this.tell();
      return answer;
    } finally {
      this.#underWay.delete(values);
      this.storing = undefined;
    }
  }

  /** Before anything is done with it. False when the focus went to a control whose text means nothing. */
  leadToUnread = () => {
    if (!this.controls.haveUnread) return true;
    flushSync(() => this.show?.());
    this.controls.leadToFault();
    return false;
  };

  lead() {
    flushSync(() => this.show?.());
    this.controls.leadToFirst();
  }
}
