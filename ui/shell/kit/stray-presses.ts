import { useEffect } from 'react';

/** Keeps from the screens what nobody means to press. Mounted once. */
export function useStrayPresses() {
  useEffect(() => {
    const rows = new MutationObserver(changes => {
      for (const [list, gone] of Map.groupBy(changes.flatMap(listsOfGoneRows), list => list)) {
        if (gone.length === 1) list.animate({ pointerEvents: ['none', 'none'] }, REST_MS);
      }
    });
    rows.observe(document.body, { childList: true, subtree: true });
    window.addEventListener('keydown', dropHeldKey, true);
    return () => {
      rows.disconnect();
      window.removeEventListener('keydown', dropHeldKey, true);
    };
  }, []);
}

/**
 * Once a row has left a list, the next one lies under the pointer: for a moment the list takes no press. A search or
 * another page changes several at once, and keeps nobody waiting.
 */
const REST_MS = 600;

const listsOfGoneRows = ({ target, removedNodes }: MutationRecord) =>
  [...removedNodes]
    .filter(node => !node.isConnected && (node as Element).matches?.('tr, li, article'))
    .map(() => target as Element);

/** A key held for a moment too long would answer the question that it has just opened. */
function dropHeldKey(event: KeyboardEvent) {
  const writing = { Enter: 'textarea', ' ': 'input, textarea' }[event.key];
  if (!event.repeat || !writing || (event.target as Element).matches(writing)) return;
  event.preventDefault();
  event.stopPropagation();
}
