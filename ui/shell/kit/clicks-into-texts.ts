import { useEffect } from 'react';

/** From the edge of a field to behind its first letter: a caret further from the pointer is not where that meant. */
const REACH_PX = 20;

/**
 * A press anywhere in a field's frame goes into its text, and never puts the caret before it, as the browser does on
 * the empty side of a text that stands on the far one: a Latin text in an Arabic window. What is rather typed anew than
 * mended is selected by the first click, as it is by the Tab key. Mounted once.
 */
export function useClicksIntoTexts() {
  useEffect(() => {
    /** The field in which the person has clicked or typed since it took the focus. */
    let begun: EventTarget | null = null;
    let isFirst = false;
    const leave = ({ target }: Event) => {
      // Who was in another window, to copy something, goes on where he was.
      if (document.activeElement !== target) begun = null;
    };
    const begin = ({ target }: Event) => {
      begun = target;
    };
    const press = (event: MouseEvent) => {
      const field = fieldAround(event.target as Element);
      if (event.button !== 0 || !field) return;
      // Pressed on a selected text, the browser would put the caret there after the click has selected it again.
      if (begun !== field && isRetyped(field)) field.setSelectionRange(0, 0);
      if (event.target === field) return;
      event.preventDefault(); // its icon or unit would take the focus away again
      field.focus();
    };
    const place = (event: MouseEvent) => {
      const field = fieldAround(event.target as Element);
      if (!field || field !== document.activeElement) return;
      const isDouble = event.detail > 1;
      if (!isDouble) isFirst = begun !== field;
      begun = field;
      const selection = getSelection();
      const hasPart = Boolean(selection?.toString());
      if (isFirst && isRetyped(field) && (isDouble || !hasPart)) field.select();
      else if (!hasPart && isBesideText(event, field)) selection?.modify('move', 'forward', 'lineboundary');
    };
    const unmounted = new AbortController();
    const first = { capture: true, signal: unmounted.signal };
    window.addEventListener('focusout', leave, first);
    window.addEventListener('input', begin, first);
    window.addEventListener('mousedown', press, first);
    window.addEventListener('click', place, first);
    window.addEventListener('contextmenu', place, first); // from which people paste
    return () => unmounted.abort();
  }, []);
}

/** Buttons in the frame, and those that look like a field, are pressed themselves. */
function fieldAround(pressed: Element) {
  const frame = pressed.closest('button, a, .input');
  return frame?.matches('textarea') ? (frame as HTMLTextAreaElement) : frame?.querySelector('input');
}

const isRetyped = (field: Element) => field.matches('.search input, [data-retyped]');

/** A click on the field's label is one too: it leads the focus there. */
function isBesideText({ clientX, clientY }: MouseEvent, field: Element) {
  const caret = document.caretPositionFromPoint?.(clientX, clientY);
  if (!caret) return false;
  const place = caret.offsetNode === field && caret.getClientRect();
  return !place || Math.abs(place.x - clientX) > REACH_PX;
}
