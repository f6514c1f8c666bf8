import { useEffect } from 'react';

/** Keeps from the screens what nobody means to press. Mounted once. */
export function useStrayPresses() {
  useEffect(() => {
    const rows = new MutationObserver(changes => changes.forEach(rest));
    rows.observe(document.body, { childList: true, subtree: true });
    window.addEventListener('keydown', dropHeldKey, true);
    return () => {
      rows.disconnect();
      window.removeEventListener('keydown', dropHeldKey, true);
    };
  }, []);
}

const REST_MS = 600;

/** Once a row has left a list, the next one lies under the pointer: for a moment the list takes no press. */
function rest({ target, removedNodes }: MutationRecord) {
  const isGoneRow = (node: Node) => !node.isConnected && (node as Element).matches?.('tr, li, article');
  if ([...removedNodes].some(isGoneRow))
    (target as Element).animate({ pointerEvents: ['none', 'none'] }, REST_MS);
}

/** A key held for a moment too long would answer the question that it has just opened. */
function dropHeldKey(event: KeyboardEvent) {
  const writing = { Enter: 'textarea', ' ': 'input, textarea' }[event.key];
  if (!event.repeat || !writing || (event.target as Element).matches(writing)) return;
  event.preventDefault();
  event.stopPropagation();
}
