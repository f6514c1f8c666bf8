import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Row, SearchOption } from './option-list.tsx';

/** Only so many rows are drawn: those in view, and enough around them for a quick turn of the wheel. */
const ROWS_DRAWN = 40;
const ROWS_ABOVE = 15;

const LINE_HEIGHT = 20;
const SPACE_AROUND = 14;
const MOST_LINES = 3;
/** What stands beside the text: the row's padding, its check mark and, at times, a scroll bar. */
const BESIDE_TEXT = 56;
const GAP = 10;

/**
 * Which rows are drawn, and how high: a name that doesn't fit goes on to the next line. The list opens on the active
 * row, and every search begins at the top.
 */
export function useRowWindow(rows: readonly Row[], activeIndex: number, search: string) {
  const ref = useRef<HTMLDivElement>(null);
  const [countLines, setCountLines] = useState<(row: Row) => number>();
  const [first, setFirst] = useState(0);
  useLayoutEffect(() => {
    const list = ref.current;
    if (!list) return;
    // It gets its width once it is placed. Sync, or for a moment long names would lie over each other.
    const observer = new ResizeObserver(() => flushSync(() => setCountLines(() => lineCounter(list))));
    observer.observe(list);
    return () => observer.disconnect();
  }, []);

  /** Where each row begins, and the last one ends. */
  const tops = useMemo(() => {
    const all = [0];
    for (const row of rows)
      all.push((all.at(-1) ?? 0) + (countLines?.(row) ?? 1) * LINE_HEIGHT + SPACE_AROUND);
    return all;
  }, [rows, countLines]);
  const topOf = (index: number) => tops[Math.max(0, Math.min(index, rows.length))] ?? 0;

  function onScroll() {
    const scrolled = ref.current?.scrollTop ?? 0;
    setFirst(Math.max(0, tops.findLastIndex(top => top <= scrolled) - ROWS_ABOVE));
  }

  function scrollTo(top: number) {
    ref.current?.scrollTo({ top });
    onScroll();
  }

  /** With the row above it, which may be its heading. */
  function reveal(index: number) {
    const { scrollTop = 0, clientHeight = 0 } = ref.current ?? {};
    scrollTo(Math.max(Math.min(scrollTop, topOf(index - 1)), topOf(index + 1) - clientHeight));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a row that the pointer makes active must not scroll
  useLayoutEffect(() => scrollTo(topOf(activeIndex - 3)), [search, countLines]);

  const drawn = rows.slice(first, first + ROWS_DRAWN).map((row, offset) => {
    const index = first + offset;
    return { row, height: topOf(index + 1) - topOf(index) };
  });
  const content = { height: topOf(rows.length), paddingTop: topOf(first) };
  return { scroller: { ref, onScroll }, content, first, drawn, reveal };
}

/** Rows out of view have no height to ask for, and thousands of names can't be measured while somebody waits. */
function lineCounter(list: HTMLElement) {
  const room = list.clientWidth - BESIDE_TEXT;
  return (row: Row) => {
    if (typeof row === 'string') return 1;
    const hint = hintOf(row);
    const width = widthOf(row.label);
    if (width + (hint ? GAP + widthOf(hint) : 0) <= room) return 1;
    const lines = width <= room ? 1 : Math.ceil(width / (room * 0.9)); // lines end at a word, not at the edge
    return Math.min(lines, MOST_LINES) + (hint ? 1 : 0);
  };
}

/** A teacher, say, whom the label names already where another group reads alike. */
export const hintOf = ({ label, hint = '', figures }: SearchOption) =>
  figures ?? (label.includes(hint) ? '' : hint);

/** About as wide as our letters are, rather too wide than too narrow. */
function widthOf(text: string) {
  let width = 0;
  for (let place = 0; place < text.length; place++) width += widthOfLetter(text.charCodeAt(place));
  return width;
}

function widthOfLetter(code: number) {
  if (code === 32) return 4;
  const isArabic = code >= 0x600;
  const isSmall = code >= 97;
  return isArabic ? 6.2 : isSmall ? 7.5 : 9;
}
