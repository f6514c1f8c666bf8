import { useEffect, useEffectEvent, useRef } from 'react';
import { toast } from 'sonner';
import type { CallFailure } from '../../../host/bridge.ts';
import { useVerticalT } from '../contexts/language.tsx';
import { type Sending, withShown } from './changes.ts';
import { useDraft } from './drafts.tsx';
import { errToMessage, refreshAfter } from './errors.ts';
import { fieldsOver } from './form.ts';

interface AutoSaveOptions<V, S> extends Sending<V, S> {
  id: string;
  /** The exam or question bank to which the record belongs. */
  parentId: string;
  /** The stored values. When they change, they are shown as soon as nothing unsaved is typed. */
  stored: V;
  delayMs: number;
  /**
   * Gets only the fields that were changed, so that it doesn't undo colleagues' changes. Returns false if it sent
   * nothing.
   */
  save: (changes: Partial<S>, values: V) => Promise<unknown>;
}

/** Fields that are saved automatically, after a pause in typing and when the user leaves them. */
export function useAutoSave<V extends object, S extends object = V>({
  id,
  parentId,
  stored,
  delayMs,
  save,
  ...sending
}: AutoSaveOptions<V, S>) {
  const t = useVerticalT();
  const draft = useDraft(drafts => drafts.open({ id, parentId }, stored));
  const { values, controls, saving, savedAt, isChanged, send, discard } = draft;

  draft.save = () =>
    draft
      .store((_: S, changes, sent) => save(changes, sent), sending)
      .then(
        answer => answer !== false || !draft.isChanged,
        (error: CallFailure) => {
          if (error.reason === 'gone') draft.discard(); // a colleague has deleted the record
          refreshAfter(error);
          toast.error(errToMessage(error, t), { id: 'auto-save' }); // one toast, however often it fails
          return false;
        },
      );

  const current = JSON.stringify(stored);
  const last = useRef(current);
  const follow = useEffectEvent(() => {
    if (isChanged || current === last.current) return;
    last.current = current;
    draft.follow(withShown(stored, values, sending.record));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: also after the typed values were stored
  useEffect(() => follow(), [current, isChanged]);

  useEffect(() => {
    const send = () => void draft.send();
    send(); // what couldn't be stored when the page was left
    return send;
  }, [draft]);

  const fields = fieldsOver(
    values,
    changes => {
      draft.change(changes);
      draft.sendIn(delayMs);
    },
    { controls },
  );
  const sendSoon = () => draft.sendIn(delayMs);
  return { ...fields, controls, saving, savedAt, isChanged, send, sendSoon, discard };
}
