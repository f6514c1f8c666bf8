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
import type { Slots } from './domain.ts';
import { leadToSearch } from './find-field.ts';
import { isWithin, PAGES } from './navigation.ts';
import { PageBoundary } from './PageBoundary.tsx';
import { Sidebar } from './Sidebar.tsx';
import { useShortcut } from './shortcut.ts';
import { UpdateToast } from './updates.tsx';

/** The frame of every page for signed-in users. */
export function AppLayout({ slots }: { slots: Slots }) {
  useShortcut('F', leadToSearch);
  return (
    <div className="app">
      <Sidebar {...slots} />
      <div className="column">
        <AppHeader {...slots} />
        <PageArea />
      </div>
      <UpdateToast />
    </div>
  );
}

/** While the last page fades out, the next one already loads below it. */
function PageArea() {
  const { dir } = useLanguage();
  const t = useVerticalT();
  const { pathname, state, key } = useLocation();
  useVisits(refreshShown);
  useConnectionWarning();
  const name = Object.values(PAGES).find(page => isWithin(pathname, page))?.labelKey;
  /** A search result gets a new page even if its list is open, since the list's filters may hide it. */
  const lastSearch = useRef<string>(undefined);
  if (state?.sought) lastSearch.current = key;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new path makes a new page, and so does a search
  const visit = useMemo(() => ++visits, [pathname, lastSearch.current]);
  const page = { visit, outlet: useOutlet() };
  const [last, setLast] = useState(page);

  // Both are rendered in the same way, so that React keeps the last page instead of loading it again.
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

/** Warns while the database doesn't answer, and again on every page, so that the user sees why nothing loads. */
function useConnectionWarning() {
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

/** A link to the page that is already open, in a notification or the sidebar, reloads its data. */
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

/** Without animations, the last page is removed at once. */
const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');

/** Moves the focus into the new page. For keyboard users, it would stay on the link in the sidebar. */
function takeFocus(page: HTMLElement | null) {
  const focused = document.activeElement;
  if (page && focused !== document.body && !page.contains(focused)) page.focus({ preventScroll: true });
}
