import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { useBlocker } from 'react-router-dom';
import { useLanguage } from '../contexts/language.tsx';
import type { Draft } from '../data/draft.ts';
import { useDrafts } from '../data/drafts.tsx';
import { toastMessage } from '../data/errors.ts';
import { DialogGuard, isAsking, isWriting, useConfirm } from '../kit/index.ts';

/** On a dead line a save takes a minute to fail, and a link must not seem as dead. */
const PATIENCE_MS = 4000;

/** A save that asks something first may take as long as a person thinks. */
async function losePatience() {
  do await new Promise(resolve => setTimeout(resolve, PATIENCE_MS));
  while (isAsking());
}

/** Resolves once they are stored or have failed. */
const outcomeOf = (sent: Draft<object>[]) => Promise.allSettled(sent.map(draft => draft.settle()));

/** Asks before something half-filled is lost, once what is being saved has arrived. Answers whether it may go. */
export function useMayLeave() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const drafts = useDrafts();
  return async (atStake = () => drafts.unsaved) => {
    const outcome = outcomeOf(atStake());
    await Promise.race([outcome, losePatience()]);
    if (atStake().length === 0) return true;
    const isOnItsWay = atStake().every(draft => draft.isOnItsWay);
    const texts = isOnItsWay ? 'common.leaving.early' : 'common.leaving';
    const leaves = await confirm({
      title: t(`${texts}.title`),
      body: t(`${texts}.body`),
      confirmText: t(`${texts}.leave`),
      cancelText: t('common.leaving.stay'),
      dangerous: true,
      careful: true,
      midWriting: true,
      settled: outcome.then(() => atStake().length === 0 || new Promise(() => {})),
    });
    if (leaves) for (const draft of atStake()) tellIfStored(draft);
    return leaves;
  };
  /** Whoever takes it for lost would enter it a second time. */
  async function tellIfStored(draft: Draft<object>) {
    if (!draft.isOnItsWay) return;
    const [outcome] = await outcomeOf([draft]);
    if (outcome?.status === 'fulfilled' && outcome.value !== false)
      toastMessage(t('common.leaving.stored'), 'success', { lasting: true });
  }
}

/** The same before the window closes or the session ends, when what saves itself has no other chance. */
export function useMayEnd() {
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  return async () => {
    // A card waits for whoever still writes in it, and the window's own buttons take no focus.
    if (isWriting()) (document.activeElement as HTMLElement).blur();
    const mayEnd = await mayLeave(() => drafts.unstored);
    if (mayEnd) drafts.forget();
    return mayEnd;
  };
}

/** For whoever leaves the page by a link, the search or the window's way back, a dialog in it, or the window itself. */
export function LeavingGuard({ children }: { children: ReactNode }) {
  const { t } = useLanguage();
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  useGuardedPage();
  useGuardedWindow();
  const openDialog = () => {
    const atStake = drafts.unsavedFromNow();
    return async () => {
      const sent = atStake().filter(draft => draft.isOnItsWay);
      if (sent.length === 0) return mayLeave(atStake);
      await Promise.race([outcomeOf(sent), losePatience()]);
      const isAnswered = atStake().some(draft => !draft.isOnItsWay);
      if (isAnswered) return false; // by a question or a fault, which stands in the dialog
      for (const draft of atStake()) tellUnlessStored(draft);
      return true;
    };
  };
  /** On a slow line people leave a save to itself. A question has no place left, and a failure doesn't say of what. */
  async function tellUnlessStored(draft: Draft<object>) {
    const [outcome] = await outcomeOf([draft]);
    if (outcome?.status === 'rejected' && outcome.reason?.code !== 'OUTCOME_UNKNOWN')
      toastMessage(t('common.leaving.failed'), 'error', { lasting: true });
    if (outcome?.status === 'fulfilled' && outcome.value === false)
      toastMessage(t('common.leaving.unanswered'), 'error', { lasting: true });
  }
  return <DialogGuard value={openDialog}>{children}</DialogGuard>;
}

function useGuardedPage() {
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) =>
      // What the search finds is shown on a page of its own, also where its list is open already.
      (currentLocation.pathname !== nextLocation.pathname || Boolean(nextLocation.state?.sought)) &&
      drafts.unsaved.length > 0,
  );
  /** Whoever has pressed another link meanwhile goes there. */
  const settle = useEffectEvent((leaves: boolean) => (leaves ? blocker.proceed : blocker.reset)?.());
  const ask = useEffectEvent(async () => {
    const leaves = await mayLeave();
    if (leaves) drafts.giveUp();
    settle(leaves);
  });
  useEffect(() => {
    if (blocker.state === 'blocked') ask();
  }, [blocker.state]);
}

/** The application's window holds on when it is to be closed, and lets the page ask: see `closing` in its shell. */
function useGuardedWindow() {
  const drafts = useDrafts();
  const mayEnd = useMayEnd();
  const isAsked = useRef(false);
  const ask = useEffectEvent(async () => {
    if (isAsked.current) return; // the window's own button can be pressed again
    isAsked.current = true;
    if (await mayEnd()) window.close();
    isAsked.current = false;
  });
  useEffect(() => {
    // Nobody can reload the window by hand: the application does it, and has asked where it must.
    let isReload = false;
    const unmounted = new AbortController();
    const { signal } = unmounted;
    navigation.addEventListener(
      'navigate',
      ({ navigationType }) => {
        isReload = navigationType === 'reload';
      },
      { signal },
    );
    const holdOn = (event: Event) => {
      if (!isReload && drafts.unstored.length > 0) event.preventDefault();
    };
    window.addEventListener('beforeunload', holdOn, { signal });
    window.addEventListener('pagehide', drafts.sendAtOnce, { signal });
    window.addEventListener('closing', () => ask(), { signal });
    return () => unmounted.abort();
  }, [drafts]);
}
