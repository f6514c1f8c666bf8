import { useEffect } from 'react';

/** Nobody sees a row slide under the pointer and holds the press back sooner. Whoever means the row takes longer. */
export const SLIDE_MS = 300;
/** A button that has come to do the opposite: even second thoughts take longer. */
const TURN_MS = 500;

/**
 * Keeps from the screens what nobody means to press. Rows that an action or a colleague has moved, and buttons that
 * turned round, take no press for a moment: it ends in the list around them. What a page searches, filters or turns by
 * itself is there at once, and keeps nobody waiting. Mounted once.
 */
export function useStrayPresses() {
  useEffect(() => {
    const changes = new MutationObserver(records => {
      const slid = new Set<Element>();
      for (const record of records) {
        if (record.type === 'attributes') rest(record.target as Element, TURN_MS);
        else if (isRefresh) addFrom(firstSlid(record), slid);
      }
      for (const row of slid) rest(row, SLIDE_MS);
    });
    changes.observe(document.body, { childList: true, subtree: true, attributeFilter: ['data-turns'] });
    const unmounted = new AbortController();
    const first = { capture: true, signal: unmounted.signal };
    window.addEventListener('click', dropLateKey, first);
    window.addEventListener('keydown', dropHeldKey, first);
    return () => {
      changes.disconnect();
      unmounted.abort();
    };
  }, []);
}

let isRefresh = false;

/** For the layout effect of a drawing in which other data takes the place of what stood there. */
export function tellRefresh() {
  isRefresh = true;
  queueMicrotask(() => {
    isRefresh = false; // the observer has seen this drawing by then
  });
}

const isRow = (node: Node) =>
  node instanceof Element && node.matches('tr, li:not([data-sonner-toast]), article');

/** A new row lies under the pointer as much as those that it has moved. */
const firstSlid = ({ addedNodes, removedNodes, nextSibling }: MutationRecord) =>
  ([...addedNodes].find(isRow) ?? ([...removedNodes].some(isRow) ? nextSibling : null)) as Element | null;

function addFrom(first: Element | null, rows: Set<Element>) {
  for (let row = first; row && !rows.has(row); row = row.nextElementSibling) rows.add(row);
}

export const rest = (element: Element, ms: number) =>
  element.animate({ pointerEvents: ['none', 'none'] }, { duration: ms, id: 'rest' });

/** The focus moves along with its row, so a key comes too late only for a button that has turned round. */
function dropLateKey(event: MouseEvent) {
  const button = (event.target as Element).closest('[data-turns]');
  if (event.detail || !button?.getAnimations().some(({ id }) => id === 'rest')) return;
  event.preventDefault();
  event.stopPropagation();
}

/** A key held for a moment too long would answer the question that it has just opened. */
function dropHeldKey(event: KeyboardEvent) {
  const writing = { Enter: 'textarea', ' ': 'input, textarea' }[event.key];
  if (!event.repeat || !writing || (event.target as Element).matches(writing)) return;
  event.preventDefault();
  event.stopPropagation();
}
