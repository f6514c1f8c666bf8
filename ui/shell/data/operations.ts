import {
  type DependencyList,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { TextKey } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage, useVerticalT } from '../contexts/language.tsx';
import { differ } from './changes.ts';
import { errToMessage, type Message, Refusal, refreshAfter, toastMessage, toNotice } from './errors.ts';
import { isUnanswered } from './line.ts';
import { useRefreshOnceOutdated } from './outdated.ts';

export { refuse } from './errors.ts';

interface OperationOptions<T> {
  /** The text for a failure whose code has none, except for a lost connection. */
  failed?: TextKey;
  /** No toast: the screen shows `error` itself, or nothing. */
  silent?: boolean;
  /** Called after a failure, for example to close a dialog that has nothing to show. */
  onFailed?: () => void;
  /** Shows the previous data until new ones are loaded, even if that fails: for searches and pages of one list. */
  keepPrevious?: boolean;
  /** Loads the first rows of a long list before all of it. `isPart` is true until all are loaded. */
  beginning?: () => Promise<NoInfer<T>>;
  /** Reloads when the language changes: for pages that show `error`. */
  perLanguage?: boolean;
  /** Reloads at this interval, without a loading mark, and without a message if it fails. */
  pollMs?: number;
  /** Polls only while the window has the focus, and when it gets it. */
  pollInFocus?: boolean;
  /** Not reloaded after a refused action, when the connection is back, nor in a window that was left open. */
  loadedOnce?: boolean;
  /** For data that the whole window uses, such as permissions: also reloads with every page that is opened. */
  ofWindow?: boolean;
}

/** For changes that people should notice within minutes. The interval lets an unused database go to sleep. */
export const REGULARLY = { pollMs: 6 * 60_000, pollInFocus: true };

interface Answer<T> {
  question: object;
  data: T | undefined;
  isPart?: boolean;
}

/** Each change of the dependencies makes a new `question`, so that answers to earlier ones can be told apart. */
interface Outcome<T> {
  answer?: Answer<T>;
  /** Set if the last call failed. `answer` is then from an earlier call. */
  failure?: { question: object; error: string };
  /** A call other than a poll is under way. */
  asking: boolean;
}

/**
 * What the screen shows for `question`:
 *
 *     under way    nothing, or the previous data with `keepPrevious`; `loading`
 *     begun        the list's `beginning`; `loading` until all rows are loaded
 *     answered     the data, also during a reload, which is `busy` unless it is a poll
 *     failed       what was shown before, and the `error`
 */
function toShow<T>({ answer, failure, asking }: Outcome<T>, question: object, keepPrevious = false) {
  const isAnswered = answer?.question === question;
  const hasFailed = failure?.question === question;
  const shown = isAnswered || keepPrevious ? answer : undefined;
  return {
    data: shown?.data,
    isPart: Boolean(shown?.isPart),
    error: hasFailed ? failure.error : undefined,
    /** False during a reload of data that are shown, which is only `busy`. */
    loading: asking ? !isAnswered || hasFailed || Boolean(answer.isPart) : !(isAnswered || hasFailed),
    busy: asking,
  };
}

const isUnchanged = <T>({ answer, failure }: Outcome<T>, { question, data }: Answer<T>) =>
  answer?.question === question && !failure && !differ(answer.data, data);

/**
 * Loads data when the screen opens, and again when one of `deps` changes. `toShow` says what is shown meanwhile;
 * `setData` changes the data in place. `load` returns undefined if there is nothing to load.
 *
 *     const students = useOperation(() => api.students.list({ branchId, asShown: true }), [branchId], {
 *       failed: 'students.toast.load_failed',
 *     });
 *     if (!students.data) return <Pending operation={students} />;
 */
export function useOperation<T>(
  load: () => Promise<T> | undefined,
  deps: DependencyList,
  {
    failed,
    silent,
    onFailed,
    keepPrevious,
    beginning,
    perLanguage,
    pollMs,
    pollInFocus,
    loadedOnce,
    ofWindow,
  }: OperationOptions<T> = {},
) {
  const t = useVerticalT();
  const { language } = useLanguage();
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are checked where this hook is called
  const question = useMemo(() => ({}), [...deps, perLanguage && language]);
  const [outcome, setOutcome] = useState<Outcome<T>>({ asking: true });
  /** The latest call. Answers to earlier ones are ignored. */
  const awaited = useRef<{ isPoll: boolean }>(undefined);
  /** Regular reloads don't render if they find nothing new. Others always do, since a form may wait for them. */
  const isRegular = ofWindow || pollMs !== undefined;

  const ask = useLatest(async (isPoll: boolean) => {
    if (isPoll && awaited.current) return;
    const call = { isPoll };
    awaited.current = call;
    if (!isPoll) setOutcome(last => ({ ...last, asking: true }));
    try {
      if (beginning && !isPoll && outcome.answer?.question !== question) {
        const data = await beginning();
        if (awaited.current !== call) return;
        setOutcome({ answer: { question, data, isPart: true }, asking: true });
      }
      const data = await load();
      if (awaited.current !== call) return;
      setOutcome(last => {
        if (isPoll && isRegular && isUnchanged(last, { question, data })) return last;
        const stays = data === undefined && keepPrevious;
        return { answer: { question, data: stays ? last.answer?.data : data }, asking: false };
      });
    } catch (failure) {
      if (awaited.current !== call || isPoll) return;
      const { reason } = failure as CallFailure;
      const isLost = isUnanswered(failure as CallFailure);
      const hasData = outcome.answer?.question === question && !outcome.answer.isPart;
      // The window already says that there is no connection. After a save, an error would look as if the save failed.
      if (isLost && hasData) return setOutcome(last => ({ ...last, asking: false }));
      const error = errToMessage(isLost ? { code: 'CONNECTION_LOST', reason } : failure, t, failed);
      setOutcome(({ answer }) => ({ answer, failure: { question, error }, asking: false }));
      if (!silent) toastMessage(error);
      onFailed?.();
    } finally {
      if (awaited.current === call) awaited.current = undefined;
    }
  });

  const poll = useCallback(() => ask(true), [ask]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every new question is asked
  useEffect(() => {
    ask(false);
    return () => {
      awaited.current = undefined;
    };
  }, [question]);
  usePolling(poll, pollMs, pollInFocus);
  useRefreshOnceOutdated(poll, { loadedOnce, ofWindow });
  const shown = toShow(outcome, question, keepPrevious);

  const isShown = useIsShown();
  const reload = useCallback(async () => {
    if (isShown()) await ask(false);
  }, [ask, isShown]);

  const setData = useCallback(
    (change: (data: T) => T) => {
      // The answer to a call that is under way would undo the change.
      if (awaited.current?.isPoll) awaited.current = undefined;
      else if (awaited.current) ask(false);
      setOutcome(last => {
        const { data } = toShow(last, question, keepPrevious);
        return data === undefined
          ? last
          : { ...last, answer: { question, ...last.answer, data: change(data) } };
      });
    },
    [ask, question, keepPrevious],
  );

  return { ...shown, reload, setData };
}

function usePolling(poll: () => void, everyMs?: number, inFocus = false) {
  const tick = useEffectEvent(() => {
    if (!inFocus || (document.hasFocus() && !document.hidden)) poll();
  });
  useEffect(() => {
    if (!everyMs) return;
    const onTime = () => tick();
    const timer = setInterval(onTime, everyMs);
    if (inFocus) window.addEventListener('focus', onTime);
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', onTime);
    };
  }, [everyMs, inFocus]);
}

export interface ActionOptions<A extends unknown[], R> {
  /** The toast after a success. */
  done?: TextKey | ((answer: R, ...args: A) => Message | undefined);
  /** The text for a failure whose code has none, except for a lost connection. */
  failed?: TextKey;
  /** The screen's own texts for error codes: `{ GROUP_FULL: 'groups.toast.full' }`. */
  codes?: Record<string, TextKey | ((failure: CallFailure) => Message)>;
  /** If the failure's code has no text, shows the host's message instead of `failed`. */
  verbatim?: boolean;
  /** Shows failures on the screen instead of as a toast. */
  tell?: (message: string) => void;
  /** Closes the form after a success. Not called if the user has closed it already, since the next one may be open. */
  close?: () => void;
  /** Called after a success, mostly to `reload`. The action is `busy` until it has ended. */
  after?: (answer: R, ...args: A) => unknown;
}

/** The same call isn't repeated sooner, so that a double click counts once, however quickly the host answers. */
const REPEATED_AFTER_MS = 300;
const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/**
 * Runs an action of the user and shows its success or failure. `busy` is for the button that started it, and
 * `busyWith(row)` for a button in a row. `refuse` stops the action with a text. If `act` returns false, nothing has
 * happened, and nothing is shown. The call returns whether it has happened.
 *
 *     const archive = useAction(({ id }: Group) => api.groups.archive(id), {
 *       done: 'groups.toast.archived',
 *       failed: 'groups.toast.archive_failed',
 *       after: groups.reload,
 *     });
 *     <Button onClick={() => archive(group)} busy={archive.busyWith(group)}>
 */
export function useAction<A extends unknown[], R>(
  act: (...args: A) => Promise<R | false>,
  { done, close, after, ...wording }: NoInfer<ActionOptions<A, R>> = {},
) {
  const t = useVerticalT();
  const [running, setRunning] = useState<A[]>([]);
  const underWay = useRef<unknown[]>(undefined);
  const isShown = useIsShown();
  const tellFailure = useTellFailure(wording);

  const run = async (...args: A) => {
    const values = args.filter(arg => !isEvent(arg)); // buttons pass their click event
    if (underWay.current && !differ(underWay.current, values)) return false;
    underWay.current = values;
    const pressed = sleep(REPEATED_AFTER_MS);
    const release = () => {
      if (underWay.current === values) underWay.current = undefined;
    };
    setRunning(calls => [...calls, args]);
    try {
      const answer = await act(...args);
      if (answer === false) return false;
      const message = typeof done === 'function' ? done(answer, ...args) : done;
      if (message) {
        const { text, tone = 'success', next } = toNotice(message, t);
        toastMessage(text, tone, next);
      }
      if (isShown()) close?.();
      await after?.(answer, ...args);
      return true;
    } catch (error) {
      release(); // it can be tried again at once
      tellFailure(error);
      return false;
    } finally {
      setRunning(calls => calls.filter(call => call !== args));
      pressed.then(release);
    }
  };

  return Object.assign(run, {
    busy: running.length > 0,
    busyWith: (row: A[0]) => running.some(([first]) => identityOf(first) === identityOf(row)),
  });
}

type FailureOptions = Pick<ActionOptions<[], unknown>, 'failed' | 'codes' | 'verbatim' | 'tell'>;

/** Shows a failure as `useAction` does. */
export function useTellFailure({ failed, codes, verbatim, tell }: FailureOptions) {
  const t = useVerticalT();
  const isShown = useIsShown();

  const wordFailure = (error: unknown) => {
    const failure = error as CallFailure;
    const own = error instanceof Refusal ? error.reason : codes?.[failure?.code ?? ''];
    if (own) return toNotice(typeof own === 'function' ? own(failure) : own, t);
    const fallback = verbatim && failure?.message ? undefined : failed;
    return { text: errToMessage(error, t, fallback), tone: undefined };
  };

  return (error: unknown) => {
    refreshAfter(error as CallFailure);
    const { text, tone } = wordFailure(error);
    if (tell && isShown()) tell(text);
    else toastMessage(text, tone); // or if the form was closed and can't show it
  };
}

const isEvent = (value: unknown) =>
  (value as { nativeEvent?: unknown } | undefined)?.nativeEvent instanceof Event;

/** Rows are compared by their ids, since a reload makes new objects. */
const identityOf = (row: unknown) => (row as { id?: unknown } | undefined)?.id ?? row;

/** Always the same function, which calls the latest version of `action`. */
function useLatest<A extends unknown[], R>(action: (...args: A) => R) {
  const latest = useRef(action);
  latest.current = action;
  return useCallback((...args: A) => latest.current(...args), []);
}

function useIsShown() {
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);
  return useCallback(() => shown.current, []);
}
