import { type DependencyList, useCallback, useEffect, useRef, useState } from 'react';
import { toast } from 'sonner';
import type { TextKey, TextParams } from '../../../common/texts.ts';
import { useVerticalT } from '../contexts/language.tsx';
import { errToMessage } from './errors.ts';

/**
 * What a screen shows of the host: loaded when the screen opens, when one of `deps` changes and on `reload`.
 * A failure is told (not where `failed` is null), and the data stays as it was.
 *
 *     const { data: students = [], loading, reload } = useOperation(
 *       () => api.students.list({ branchId }), [branchId], { failed: 'students.toast.load_failed' });
 */
export function useOperation<T>(
  load: () => Promise<T>,
  deps: DependencyList,
  { failed }: { failed?: TextKey | null } = {},
) {
  const t = useVerticalT();
  const [data, setData] = useState<T>();
  const [error, setError] = useState<string>();
  const [loading, setLoading] = useState(true);
  const [round, setRound] = useState(0);
  const reload = useCallback(() => setRound(last => last + 1), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names what `load` depends on
  useEffect(() => {
    let overtaken = false;
    setLoading(true);
    load()
      .then(answer => {
        if (overtaken) return;
        setData(() => answer);
        setError(undefined);
      })
      .catch(failure => {
        if (overtaken) return;
        const message = errToMessage(failure, t, failed ?? undefined);
        setError(message);
        if (failed !== null) toast.error(message);
      })
      .finally(() => overtaken || setLoading(false));
    return () => {
      overtaken = true;
    };
  }, [...deps, round]);

  return { data, error, loading, reload };
}

/**
 * Something that the user does. Success and failure are told; `busy` is for the button that started it.
 * `refuse` stops it with a text of the screen; an action that answers `false` did not happen, and nothing is told.
 *
 *     const save = useAction(async () => {
 *       if (!name.trim()) refuse('groups.validation.name_required');
 *       await api.groups.create({ name });
 *     }, { done: 'groups.toast.created', failed: 'groups.toast.save_failed', close: onClose });
 *
 *     <Button onClick={save} busy={save.busy}>
 */
export function useAction<A extends unknown[]>(
  act: (...args: A) => Promise<unknown>,
  { done, failed, tell = toast.error, close }: ActionOptions = {},
) {
  const t = useVerticalT();
  const [running, setRunning] = useState(0);
  const isShown = useIsShown();

  const run = async (...args: A) => {
    setRunning(count => count + 1);
    try {
      const answer = await act(...args);
      if (answer === false) return;
      if (done) toast.success(t(done));
      if (isShown()) close?.();
    } catch (error) {
      tell(error instanceof Refusal ? t(error.key, error.params) : errToMessage(error, t, failed));
    } finally {
      setRunning(count => count - 1);
    }
  };
  return Object.assign(run, { busy: running > 0 });
}

interface ActionOptions {
  done?: TextKey;
  failed?: TextKey;
  /** Where a form shows its errors itself. */
  tell?: (message: string) => void;
  /** Closes the form that is done with, but not the next one, if the person was faster than the answer. */
  close?: () => void;
}

function useIsShown() {
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);
  return () => shown.current;
}

export function refuse(key: TextKey, params?: TextParams): never {
  throw new Refusal(key, params);
}

class Refusal extends Error {
  readonly key: TextKey;
  readonly params?: TextParams;
  constructor(key: TextKey, params?: TextParams) {
    super(key);
    this.key = key;
    this.params = params;
  }
}
