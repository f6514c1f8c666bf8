import { useEffect, useRef, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router-dom';

type Tab = { id: string };

/** The open tab. It is read from the address when the page opens, and written to it when it changes. */
export function useTabInAddress<Tabs extends readonly [Tab, ...Tab[]]>(tabs: Tabs, name = 'tab') {
  const { pathname } = useLocation();
  const [query, setQuery] = useSearchParams();
  const [id, setId] = useState(query.get(name));
  const tab: Tabs[number] = tabs.find(tab => tab.id === id) ?? tabs[0];

  // While a page fades out, the address is already that of the next page.
  const ownPath = useRef<string | null>(pathname);
  useEffect(() => {
    if (pathname !== ownPath.current) ownPath.current = null;
    if (ownPath.current === null || query.get(name) === tab.id) return;
    const next = new URLSearchParams(query);
    next.set(name, tab.id);
    setQuery(next, { replace: true });
  }, [pathname, query, setQuery, name, tab.id]);

  return [tab, setId] as const;
}
