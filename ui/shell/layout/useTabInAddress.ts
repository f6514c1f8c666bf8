import { useEffect, useRef, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router-dom';

type Tab = { id: string };

/** The open tab. It is read from the address when the page opens, and written to it when it changes. */
export function useTabInAddress<Tabs extends readonly [Tab, ...Tab[]]>(tabs: Tabs) {
  const { pathname } = useLocation();
  const [query, setQuery] = useSearchParams();
  const [id, setId] = useState(query.get('tab'));
  const tab: Tabs[number] = tabs.find(tab => tab.id === id) ?? tabs[0];

  // While a page fades out, the address is already that of the next page.
  const ownPath = useRef<string | null>(pathname);
  useEffect(() => {
    if (pathname !== ownPath.current) ownPath.current = null;
    if (ownPath.current === null || query.get('tab') === tab.id) return;
    const next = new URLSearchParams(query);
    next.set('tab', tab.id);
    setQuery(next, { replace: true });
  }, [pathname, query, setQuery, tab.id]);

  return [tab, setId] as const;
}
