import { useEffect, useEffectEvent } from 'react';
import { useBlocker } from 'react-router-dom';
import { useLanguage } from '../contexts/language.tsx';
import { useDrafts } from '../data/drafts.tsx';
import { useConfirm } from '../kit/index.ts';

/** Asks before a half-filled form is lost with its page: by a link, the search, or the window's way back. */
export function LeavingGuard() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const drafts = useDrafts();
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) =>
      currentLocation.pathname !== nextLocation.pathname && drafts.unsaved.length > 0,
  );
  const ask = useEffectEvent(async () => {
    const leaves = await confirm({
      title: t('common.leaving.title'),
      body: t('common.leaving.body'),
      confirmText: t('common.leaving.leave'),
      cancelText: t('common.leaving.stay'),
      dangerous: true,
      careful: true,
    });
    if (!leaves) return blocker.reset?.();
    drafts.giveUp();
    blocker.proceed?.();
  });
  useEffect(() => {
    if (blocker.state === 'blocked') ask();
  }, [blocker.state]);
  return null;
}
