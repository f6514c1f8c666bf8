import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useLocation, useOutlet } from 'react-router-dom';
import { toast } from 'sonner';
import { localDay, today } from '../../../common/day.ts';
import { useLanguage, useVerticalT } from '../contexts/language.tsx';
import { useSilence } from '../data/line.ts';
import { refreshShown, refreshWindow } from '../data/outdated.ts';
import { isolated } from '../display/format.ts';
import { formatInstant } from '../display/instants.ts';
import { AppHeader } from './AppHeader.tsx';
import type { Slots } from './family.ts';
import { isWithin, PAGES } from './navigation.ts';
import { PageBoundary } from './PageBoundary.tsx';
import { Sidebar } from './Sidebar.tsx';
import { UpdateToast } from './updates.tsx';

/** What stands around every page of a signed-in user. */
export const AppLayout = ({ slots }: { slots: Slots }) => (
  <div className="app">
    <Sidebar />
    <div className="column">
      <AppHeader {...slots} />
      <PageArea />
    </div>
    <UpdateToast />
  </div>
);

/** The page that is left fades out above the next one, which loads meanwhile and fades in after it. */
function PageArea() {
  const { dir } = useLanguage();
  const t = useVerticalT();
  const { pathname, state, key } = useLocation();
  useVisits(refreshShown);
  useTellSilence();
  const name = Object.values(PAGES).find(page => isWithin(pathname, page))?.labelKey;
  /** Its list must show what was found, whatever it was narrowed to before. */
  const lastSearch = useRef<string>(undefined);
  if (state?.sought) lastSearch.current = key;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another path makes another page, and so does a search
  const visit = useMemo(() => ++visits, [pathname, lastSearch.current]);
  const page = { visit, outlet: useOutlet() };
  const [last, setLast] = useState(page);

  // Both are drawn alike, so that the page that is left stays what it was instead of loading anew.
  const pages = last.visit === visit || reducedMotion.matches ? [page] : [last, page];
  return (
    <div className="pages" dir={dir}>
      {pages.map(({ visit: key, outlet }) => (
        <main
          key={key}
          ref={takeFocus}
          tabIndex={-1}
          aria-label={key === visit && name ? t(name) : undefined}
          className={key === visit ? 'page' : 'page leaving'}
          inert={key !== visit}
          onAnimationEnd={({ animationName }) => animationName === 'page-enter' && setLast(page)}
        >
          <div className="page-inner">
            <PageBoundary>{outlet}</PageBoundary>
          </div>
        </main>
      ))}
    </div>
  );
}

let visits = 0;

/** Anew with every visit: whoever presses an entry sees why nothing comes. */
function useTellSilence() {
  const { t } = useLanguage();
  const { key } = useLocation();
  const since = useSilence();
  // biome-ignore lint/correctness/useExhaustiveDependencies: every visit has a key
  useEffect(() => {
    if (!since) return;
    const time = formatInstant(since, localDay(since) === today() ? 'HH:mm' : 'yyyy-MM-dd HH:mm');
    const text = t('common.not_refreshed', { time: isolated(time) });
    const id = toast.warning(text, { duration: Number.POSITIVE_INFINITY });
    return () => void toast.dismiss(id);
  }, [since, key, t]);
}

/** A notice or an entry of the sidebar may lead to the page that is open already: it is there to show what is new. */
function useVisits(revisit: () => void) {
  const { pathname, search, key } = useLocation();
  const last = useRef<string>(undefined);
  const onRevisit = useEffectEvent(revisit);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every visit has a key
  useEffect(() => {
    const address = pathname + search;
    if (last.current === address) onRevisit();
    else if (last.current) refreshWindow();
    last.current = address;
  }, [key]);
}

/** Without motion there is nothing to fade out: the page that is left goes at once. */
const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');

/** Whoever goes to a page by the keyboard is then in it, and not still among the links before it. */
function takeFocus(page: HTMLElement | null) {
  const focused = document.activeElement;
  if (page && focused !== document.body && !page.contains(focused)) page.focus({ preventScroll: true });
}
