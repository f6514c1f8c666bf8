import {
  type DependencyList,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import { today } from '../../../common/day.ts';
import type { TextKey } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage, useVerticalT } from '../contexts/language.tsx';
import { differ } from './changes.ts';
import { errToMessage, type Message, Refusal, toastMessage, toNotice } from './errors.ts';
import { hasLostLine } from './line.ts';
import { refreshAfter, useRefreshOnceOutdated } from './outdated.ts';

export { refuse } from './errors.ts';

interface OperationOptions<T> {
  /** What a failure says whose code has no text, unless the connection is lost. */
  failed?: TextKey;
  /** No toast: the screen shows `error` itself, or nothing. */
  silent?: boolean;
  /** Follows a failure: a dialog that has nothing to show closes. */
  onFailed?: () => void;
  /** For searches, pages and periods of one list: its rows stand until others have come, also when that fails. */
  keepPrevious?: boolean;
  /** The first rows of a list that takes long: they are asked for before it, and `isPart` until all have come. */
  beginning?: () => Promise<NoInfer<T>>;
  /** Asks anew when the language changes: a page that shows `error` must not keep it in the other one. */
  perLanguage?: boolean;
  /** Asks again so often, without a loading mark and without a word about failures. */
  pollMs?: number;
  /** Polls only while the window has the focus, and at once when it gets it. */
  pollInFocus?: boolean;
  /** Speaks of today: when the window gets the focus on a later day, it asks again in silence. */
  daily?: boolean;
  /** Who is signed in, and in which wording visitors read: no row that is gone makes it ask again. */
  lasting?: boolean;
  /** The whole window rests on it: it asks again with every page that is opened. */
  ofWindow?: boolean;
}

/** For what people should notice within minutes. In between, a database that nobody uses can go to sleep. */
export const REGULARLY = { pollMs: 6 * 60_000, pollInFocus: true };

interface Answer<T> {
  question: object;
  data: T | undefined;
  isPart?: boolean;
}

/** What has come of an operation's questions. Each change of the dependencies is a new one. */
interface Outcome<T> {
  answer?: Answer<T>;
  /** Since the last answer. */
  failure?: { question: object; error: string };
  /** A call is under way that the screen waits for, which a poll is not. */
  asking: boolean;
}

/**
 * What stands on the screen while `question` is the current one:
 *
 *     under way    nothing yet, or with `keepPrevious` the answer to the question before it; `loading`
 *     begun        the list's `beginning`; `loading` until all of it has come
 *     answered     its answer, which stays during a reload (`busy` again) and is replaced by a poll's in silence
 *     failed       what stood before, and the `error`
 */
function standing<T>({ answer, failure, asking }: Outcome<T>, question: object, keepPrevious = false) {
  const isAnswered = answer?.question === question;
  const hasFailed = failure?.question === question;
  const shown = isAnswered || keepPrevious ? answer : undefined;
  return {
    data: shown?.data,
    isPart: Boolean(shown?.isPart),
    error: hasFailed ? failure.error : undefined,
    /**
     * What it asks for has yet to come, also after a failure. What stands there stays while it is asked for again,
     * which is `busy`.
     */
    loading: asking ? !isAnswered || hasFailed || Boolean(answer.isPart) : !(isAnswered || hasFailed),
    busy: asking,
  };
}

const isStill = <T>({ answer, failure }: Outcome<T>, { question, data }: Answer<T>) =>
  answer?.question === question && !failure && !differ(answer.data, data);

/**
 * What a screen shows of the host: loaded when the screen opens, and anew when one of `deps` changes. `standing`
 * says what is shown meanwhile; `setData` changes it in place. While there is nothing to ask, `load` answers
 * undefined.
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
    daily,
    lasting,
    ofWindow,
  }: OperationOptions<T> = {},
) {
  const t = useVerticalT();
  const { language } = useLanguage();
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are checked where this hook is called
  const question = useMemo(() => ({}), [...deps, perLanguage && language]);
  const [outcome, setOutcome] = useState<Outcome<T>>({ asking: true });
  /** The one call that is still listened to: the newest, except that a poll waits for its turn. */
  const awaited = useRef<{ isPoll: boolean }>(undefined);
  /** Mostly it finds nothing new, and draws nothing. Elsewhere a form may follow, for which each answer is news. */
  const asksOfItself = ofWindow || pollMs !== undefined;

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
        if (isPoll && asksOfItself && isStill(last, { question, data })) return last;
        const stays = data === undefined && keepPrevious;
        return { answer: { question, data: stays ? last.answer?.data : data }, asking: false };
      });
    } catch (failure) {
      if (awaited.current !== call || isPoll) return;
      const isLost = hasLostLine(failure as CallFailure);
      const stands = outcome.answer?.question === question && !outcome.answer.isPart;
      // The window says that there is no connection. An error beside it, after a save, would read as if that had failed.
      if (isLost && stands) return setOutcome(last => ({ ...last, asking: false }));
      const error = errToMessage(isLost ? { code: 'CONNECTION_LOST' } : failure, t, failed);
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
  useDaily(poll, outcome.answer, daily);
  useRefreshOnceOutdated(poll, { lasting, ofWindow });
  const shown = standing(outcome, question, keepPrevious);

  const isShown = useIsShown();
  const reload = useCallback(async () => {
    if (isShown()) await ask(false);
  }, [ask, isShown]);

  const setData = useCallback(
    (change: (data: T) => T) => {
      // An answer that is on its way would undo the change.
      if (awaited.current?.isPoll) awaited.current = undefined;
      else if (awaited.current) ask(false);
      setOutcome(last => {
        const { data } = standing(last, question, keepPrevious);
        return data === undefined
          ? last
          : { ...last, answer: { question, ...last.answer, data: change(data) } };
      });
    },
    [ask, question, keepPrevious],
  );

  return { ...shown, reload, setData };
}

function useDaily(refresh: () => void, answer: object | undefined, isDaily = false) {
  const answeredOn = useRef('');
  useEffect(() => {
    if (answer) answeredOn.current = today();
  }, [answer]);
  const onFocus = useEffectEvent(() => {
    if (answeredOn.current && answeredOn.current !== today()) refresh();
  });
  useEffect(() => {
    if (!isDaily) return;
    const listener = () => onFocus();
    window.addEventListener('focus', listener);
    return () => window.removeEventListener('focus', listener);
  }, [isDaily]);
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
  /** The toast of success: a text, or one chosen by the answer, with values and a tone. */
  done?: TextKey | ((answer: R, ...args: A) => Message | undefined);
  /** What a failure says whose code has no text, unless the connection is lost. */
  failed?: TextKey;
  /** The screen's own words for error codes: `{ GROUP_FULL: 'groups.toast.full' }`. */
  codes?: Record<string, TextKey | ((failure: CallFailure) => Message)>;
  /** A failure whose code has no text is told by its reason or the host's own words, and as `failed` without both. */
  verbatim?: boolean;
  /** Where a screen shows failures itself instead of as a toast. */
  tell?: (message: string) => void;
  /** Closes the form that is done with, but not the next one, if the person was faster than the answer. */
  close?: () => void;
  /** Follows a success, mostly a `reload`. The action is busy until it has ended. */
  after?: (answer: R, ...args: A) => unknown;
}

/** However quickly the host answers, the second half of a double click is no other press. */
const DOUBLE_CLICK_MS = 300;
const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/**
 * Something that the user does. Success and failure are told; `busy` is for the button that started it, and
 * `busyWith(row)` for the row that it was called with. `refuse` stops it with a text of the screen; an action
 * that answers `false` did not happen, and nothing is told. The call itself answers whether it happened. What is
 * under way isn't begun twice.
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
    const values = args.filter(arg => !isEvent(arg)); // a button adds its own
    if (underWay.current && !differ(underWay.current, values)) return false;
    underWay.current = values;
    const pressed = sleep(DOUBLE_CLICK_MS);
    const release = () => {
      if (underWay.current === values) underWay.current = undefined;
    };
    setRunning(calls => [...calls, args]);
    try {
      const answer = await act(...args);
      if (answer === false) return false;
      const message = typeof done === 'function' ? done(answer, ...args) : done;
      if (message) {
        const { text, tone = 'success', ...look } = toNotice(message, t);
        toastMessage(text, tone, look);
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

/** How an action tells its failure. */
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
    else toastMessage(text, tone); // also for a form that was left, and has no place to show it
  };
}

const isEvent = (value: unknown) =>
  (value as { nativeEvent?: unknown } | undefined)?.nativeEvent instanceof Event;

/** A row is the same row after a reload. */
const identityOf = (row: unknown) => (row as { id?: unknown } | undefined)?.id ?? row;

/** One function for the screen's whole life, which does what the latest drawing would. */
function useLatest<A extends unknown[], R>(action: (...args: A) => R) {
  const latest = useRef(action);
  latest.current = action;
  return useCallback((...args: A) => latest.current(...args), []);
}

export function useIsShown() {
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);
  return useCallback(() => shown.current, []);
}
