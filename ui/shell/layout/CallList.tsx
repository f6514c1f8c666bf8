import { ChevronDown, PhoneCall } from 'lucide-react';
import { useState } from 'react';
import { useVerticalT } from '../contexts/language.tsx';
import { closeToCall, useToCall } from '../data/untold.tsx';
import { Button, CountBadge, ignoreEarlyPresses, once } from '../kit/index.ts';

interface CallListProps {
  /** The sidebar is folded, and has only room for icons. */
  collapsed: boolean;
  onExpand: () => void;
}

/**
 * The families to call. It stands in the sidebar, where it neither covers nor moves anything of the page when it opens
 * by itself, and always has the same height, so that nothing moves when it grows.
 */
export function CallList({ collapsed, onExpand }: CallListProps) {
  const t = useVerticalT();
  const title = t('common.call_them');
  const entries = useToCall();
  const [folded, setFolded] = useState(false);
  const isOpen = !folded && !collapsed;

  function flip() {
    setFolded(isOpen);
    if (collapsed) onExpand();
  }

  return (
    <>
      <p role="status" className="sr-only">
        {entries.size > 0 && `${title} (${entries.size})`}
      </p>
      {entries.size > 0 && (
        <section ref={ignoreEarlyPresses} className="call-list" aria-label={title}>
          <button
            type="button"
            className="nav-head"
            aria-expanded={isOpen}
            title={t(isOpen ? 'nav.collapse_section' : 'nav.expand_section')}
            onClick={once(flip)}
          >
            <PhoneCall className="icon-sm" />
            <span>{title}</span>
            <CountBadge count={entries.size} />
            <ChevronDown className="icon-sm chev" />
          </button>
          {isOpen && (
            // Folding it by a double click must not press the link that comes to its place.
            <ul ref={ignoreEarlyPresses}>
              {[...entries].map(([key, entry]) => (
                <li key={key}>{entry}</li>
              ))}
              <li className="sticky -bottom-1.5 mt-auto bg-chrome py-1.5">
                {/* It comes to where the title was: a double click there only opens the list. */}
                <Button size="sm" onClick={once(closeToCall)}>
                  {t('common.close')}
                </Button>
              </li>
            </ul>
          )}
        </section>
      )}
    </>
  );
}
