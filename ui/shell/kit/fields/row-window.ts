import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Row, SearchOption } from './option-list.tsx';

/** Only so many rows are rendered: those in view, and some around them for quick scrolling. */
const ROWS_DRAWN = 40;
const ROWS_ABOVE = 15;

const LINE_HEIGHT = 20;
const SPACE_AROUND = 14;
const MOST_LINES = 3;
/** The width of the row's padding, its check mark and a scroll bar. */
const BESIDE_TEXT = 56;
const GAP = 10;

/** Which rows of a long list are rendered, and how high they are, since long names wrap. */
export function useRowWindow(rows: readonly Row[], activeIndex: number, search: string) {
  const ref = useRef<HTMLDivElement>(null);
  const [countLines, setCountLines] = useState<(row: Row) => number>();
  const [first, setFirst] = useState(0);
  useLayoutEffect(() => {
    const list = ref.current;
    if (!list) return;
    // The list gets its width only after it is placed. Sync, since long names would overlap for a moment.
    const observer = new ResizeObserver(() => flushSync(() => setCountLines(() => lineCounter(list))));
    observer.observe(list);
    return () => observer.disconnect();
  }, []);

  /** The top of each row, and the bottom of the last one. */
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

  /** Scrolls to the row and the one above it, which may be its heading. */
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

/** An estimate: rows out of view aren't rendered, and measuring thousands of names would take too long. */
function lineCounter(list: HTMLElement) {
  const room = list.clientWidth - BESIDE_TEXT;
  return (row: Row) => {
    if (typeof row === 'string') return 1;
    const hint = hintOf(row);
    const width = widthOf(row.label);
    if (width + (hint ? GAP + widthOf(hint) : 0) <= room) return 1;
    const lines = width <= room ? 1 : Math.ceil(width / (room * 0.9)); // lines break between words
    return Math.min(lines, MOST_LINES) + (hint ? 1 : 0);
  };
}

/** Not shown if `tellApart` has already added it to the label. */
export const hintOf = ({ label, hint = '', figures }: SearchOption) =>
  figures ?? (label.includes(hint) ? '' : hint);

/** An estimate, rather too wide than too narrow. */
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
