import type { KeyboardEvent } from 'react';
import { fold } from '../../../../common/search.ts';

/** Also disabled menu items: without them, the keys that chose "Cancel" would choose "Delete" the next time. */
const ITEMS = '[role=option]:not([data-disabled]), [role=menuitem]';
/** After such a pause, a letter begins a new search. */
const PAUSE_MS = 1000;
let search: { menu?: Element; text: string; at: number } = { text: '', at: 0 };

/**
 * Moves the focus in a menu by the arrow keys, or to the item whose name is typed. Radix does so with a delay, in which
 * Enter could choose the wrong item on a slow computer.
 */
export function moveAtOnce(event: KeyboardEvent<HTMLElement>) {
  if (event.ctrlKey || event.altKey || event.metaKey) return;
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(ITEMS)];
  const place = items.indexOf(document.activeElement as HTMLElement);
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  // At the end, the item keeps the focus: from a disabled one, Radix would go to the other end.
  const next = step ? (items[place + step] ?? items[place]) : find(event, items, place);
  if (!next) return;
  event.preventDefault();
  event.stopPropagation();
  next.focus();
}

function find(event: KeyboardEvent<HTMLElement>, items: HTMLElement[], place: number) {
  const { key, timeStamp, currentTarget: menu } = event;
  const begun = menu === search.menu && timeStamp - search.at < PAUSE_MS ? search.text : '';
  if (key.length > 1 || (key === ' ' && !begun)) return;
  search = { menu, text: begun + key, at: timeStamp };
  const text = fold(search.text);
  const isOneLetter = new Set(text).size === 1; // the same letter again leads to the next such item
  const from = Math.max(place, 0) + Number(isOneLetter && place >= 0);
  const inTurn = [...items.slice(from), ...items.slice(0, from)];
  const sought = isOneLetter ? text.charAt(0) : text;
  return inTurn.find(item => fold(item.textContent).startsWith(sought)) ?? items[place];
}
