import { useEffect, useEffectEvent } from 'react';
import { useBlocker } from 'react-router-dom';
import { useLanguage } from '../contexts/language.tsx';
import { useDrafts } from '../data/drafts.tsx';
import { useConfirm } from '../kit/index.ts';

/** On a dead line a save takes a minute to fail, and a link must not seem as dead. */
const PATIENCE_MS = 4000;

/** Asks before a half-filled form is lost, once what is being saved has arrived. Answers whether it may go. */
function useMayLeave() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const drafts = useDrafts();
  return async () => {
    const arrived = Promise.allSettled(drafts.unsaved.map(({ storing }) => storing));
    await Promise.race([arrived, new Promise(resolve => setTimeout(resolve, PATIENCE_MS))]);
    if (drafts.unsaved.length === 0) return true;
    const leaves = await confirm({
      title: t('common.leaving.title'),
      body: t('common.leaving.body'),
      confirmText: t('common.leaving.leave'),
      cancelText: t('common.leaving.stay'),
      dangerous: true,
      careful: true,
    });
    if (leaves) drafts.giveUp();
    return leaves;
  };
}

/** For whoever leaves the page: by a link, the search, or the window's way back. */
export function LeavingGuard() {
  const drafts = useDrafts();
  const mayLeave = useMayLeave();
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) =>
      currentLocation.pathname !== nextLocation.pathname && drafts.unsaved.length > 0,
  );
  /** Whoever has pressed another link meanwhile goes there. */
  const settle = useEffectEvent((leaves: boolean) => (leaves ? blocker.proceed : blocker.reset)?.());
  const ask = useEffectEvent(async () => settle(await mayLeave()));
  useEffect(() => {
    if (blocker.state === 'blocked') ask();
  }, [blocker.state]);
  return null;
}
