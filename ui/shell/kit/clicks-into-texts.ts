import { useEffect } from 'react';

/** More than half of the widest letter: a caret further from the pointer is not where the pointer meant. */
const LETTER_PX = 12;

/**
 * A click into a filled field never puts the caret before its text, as the browser does on the empty side of a text
 * that stands on the far one: a Latin text in an Arabic window. What is rather typed anew than mended is selected by
 * the first click, as it is by the Tab key. Mounted once.
 */
export function useClicksIntoTexts() {
  useEffect(() => {
    /** The field in which the person has clicked or typed since it took the focus. */
    let begun: EventTarget | null = null;
    const begin = ({ target }: Event) => {
      begun = target;
    };
    const leave = () => {
      begun = null;
    };
    const place = (event: MouseEvent) => {
      const field = event.target as HTMLInputElement;
      if (!field.matches('textarea, .input input')) return;
      const isFirst = begun !== field;
      begun = field;
      const selection = getSelection();
      if (selection?.toString()) return; // by a drag
      if (isFirst && field.matches('.search input, [data-retyped]')) field.select();
      else if (isBesideText(event, field)) selection?.modify('move', 'forward', 'lineboundary');
    };
    const unmounted = new AbortController();
    const { signal } = unmounted;
    addEventListener('focusin', leave, { signal });
    addEventListener('input', begin, { signal });
    addEventListener('click', place, { signal });
    addEventListener('contextmenu', place, { signal }); // from which people paste
    return () => unmounted.abort();
  }, []);
}

/** So is a click on the field's label, which leads the focus there too. */
function isBesideText({ clientX, clientY }: MouseEvent, field: Element) {
  const caret = document.caretPositionFromPoint?.(clientX, clientY);
  if (!caret) return false;
  const place = caret.offsetNode === field && caret.getClientRect();
  return !place || Math.abs(place.x - clientX) > LETTER_PX;
}
