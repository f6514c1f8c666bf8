import { useState } from 'react';
import { fieldsOver } from './form.ts';
import { useUnsaved } from './unsaved.ts';

interface RecordDraftOptions<T> {
  /** The record as it is stored now. */
  read: () => Promise<T>;
  /** Stores it, and puts it in the place of `shown`. */
  write: (record: T) => Promise<unknown>;
  /** The id of the card with its fields, if that has a button of its own. */
  cardId?: string;
}

/**
 * Fields of a record that is edited in place and can only be stored whole. A save reads it again and lays over it what
 * was typed here, or it would undo what colleagues have saved since it was `shown`.
 */
export function useRecordDraft<T extends object>(shown: T, { read, write, cardId }: RecordDraftOptions<T>) {
  const [typed, setTyped] = useState<Partial<T>>({});
  useUnsaved(typed, true, cardId);
  const fields = fieldsOver({ ...shown, ...typed }, changes => setTyped(last => ({ ...last, ...changes })));

  async function save() {
    await write({ ...(await read()), ...typed });
    setTyped(last => without(last, typed));
  }

  return { ...fields, save };
}

/** What was typed while the rest was being saved. */
const without = <T extends object>(typed: Partial<T>, saved: Partial<T>) =>
  Object.fromEntries(
    Object.entries(typed).filter(([name, value]) => value !== saved[name as keyof T]),
  ) as Partial<T>;
