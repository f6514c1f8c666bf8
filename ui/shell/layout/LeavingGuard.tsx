import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { useBlocker } from 'react-router-dom';
import { useLanguage, useVerticalT } from '../contexts/language.tsx';
import type { Draft } from '../data/draft.ts';
import { useDrafts } from '../data/drafts.tsx';
import { allSent, getToCall, isSending } from '../data/untold.tsx';
import { DialogGuard, isWriting, useConfirm } from '../kit/index.ts';

/** How long a link waits for a save. Without a connection, the save fails only after a minute. */
const PATIENCE_MS = 4000;

/** Resolves when all drafts are stored or have failed. */
const outcomeOf = (sent: Draft<object>[]) => Promise.allSettled(sent.map(draft => draft.settle()));

/** Waits for saves, and asks before unsaved input is lost. Returns whether the user may leave. */
function useMayLeave() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const drafts = useDrafts();
  return async (atStake = () => drafts.unsaved) => {
    const outcome = outcomeOf(atStake());
    await Promise.race([outcome, new Promise(resolve => setTimeout(resolve, PATIENCE_MS))]);
    if (atStake().length === 0) return true;
    const isOnItsWay = atStake().every(draft => draft.isOnItsWay);
    const texts = isOnItsWay ? 'common.leaving.early' : 'common.leaving';
    return confirm({
      title: t(`${texts}.title`),
      body: t(`${texts}.body`),
      confirmText: t(`${texts}.leave`),
      cancelText: t('common.leaving.stay'),
      dangerous: true,
      careful: true,
      midWriting: true,
      needless: outcome.then(() => atStake().length === 0),
    });
  };
}

/** Asks while messages are going out. If some fail meanwhile, the question whom to call takes its place. */
function useMayLeaveUntold() {
  const t = useVerticalT();
  const confirm = useConfirm();
  const ask = (matter: 'sending' | 'to_call', needless?: Promise<boolean>) =>
    confirm({
      title: t(`common.leaving.${matter}.title`),
      body: t(`common.leaving.${matter}.body`),
      confirmText: t('common.leaving.early.leave'),
      cancelText: t('common.back'),
      dangerous: true,
      careful: true,
      needless,
    });
  return async () =>
    (!isSending() || (await ask('sending', allSent()))) && (!getToCall().length || (await ask('to_call')));
}

/** Like `useMayLeave`, for closing the window or signing out. Includes records that are saved automatically. */
export function useMayEnd() {
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  const mayLeaveUntold = useMayLeaveUntold();
  return async () => {
    // Cards are saved when they lose the focus, which doesn't happen by a click on the window's own buttons.
    if (isWriting()) (document.activeElement as HTMLElement).blur();
    const mayEnd = (await mayLeave(() => drafts.unstored)) && (await mayLeaveUntold());
    if (mayEnd) drafts.forget();
    return mayEnd;
  };
}

/** Guards unsaved input when the user leaves the page or closes a dialog or the window. */
export function LeavingGuard({ children }: { children: ReactNode }) {
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  useGuardedPage();
  useGuardedWindow();
  const openDialog = () => {
    const atStake = drafts.unsavedFromNow();
    return () => mayLeave(atStake);
  };
  return <DialogGuard value={openDialog}>{children}</DialogGuard>;
}

function useGuardedPage() {
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) =>
      // A search result gets a new page even if its list is open.
      (currentLocation.pathname !== nextLocation.pathname || Boolean(nextLocation.state?.sought)) &&
      drafts.unsaved.length > 0,
  );
  /** An effect event, so that it follows the link that was clicked last. */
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

/** The application's window doesn't close by itself: it sends `closing`, so that the page can ask first. */
function useGuardedWindow() {
  const drafts = useDrafts();
  const mayEnd = useMayEnd();
  const isAsked = useRef(false);
  const isClosing = useRef(false);
  const ask = useEffectEvent(async () => {
    if (isAsked.current) return; // the window's close button can be pressed again
    isAsked.current = true;
    isClosing.current = await mayEnd();
    if (isClosing.current) window.close();
    isAsked.current = false;
  });
  useEffect(() => {
    // Users can't reload the window. The application does, and has asked before if necessary.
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
      if (isReload || isClosing.current) return;
      if (drafts.unstored.length > 0 || isSending() || getToCall().length > 0) event.preventDefault();
    };
    window.addEventListener('beforeunload', holdOn, { signal });
    window.addEventListener('pagehide', drafts.sendAtOnce, { signal });
    window.addEventListener('closing', () => ask(), { signal });
    return () => unmounted.abort();
  }, [drafts]);
}
