import { useEffect } from 'react';

/** From a field's edge to its first letter, roughly. A click further from the caret was beside the text. */
const REACH_PX = 20;

/**
 * A click anywhere in a field's frame focuses the field. A click beside the text puts the caret at its end: the browser
 * would put it at the beginning, for example of a Latin text in an Arabic window. In fields that are usually typed
 * anew, the first click selects the text, as the Tab key does. Mounted once.
 */
export function useClicksIntoTexts() {
  useEffect(() => {
    /** The field in which the user has clicked or typed since it got the focus. */
    let begun: EventTarget | null = null;
    let isFirst = false;
    const leave = ({ target }: Event) => {
      // Not when the whole window loses the focus: the user may come back with a copied text.
      if (document.activeElement !== target) begun = null;
    };
    const begin = ({ target }: Event) => {
      begun = target;
    };
    const press = (event: MouseEvent) => {
      const field = fieldAround(event.target as Element);
      if (event.button !== 0 || !field) return;
      // On selected text, the browser moves the caret only after the click, and would undo what `place` selects.
      if (begun !== field && isRetyped(field)) field.setSelectionRange(0, 0);
      if (event.target === field) return;
      event.preventDefault(); // a press on the icon or unit would take the focus away again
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
    window.addEventListener('contextmenu', place, first); // people paste from there
    return () => unmounted.abort();
  }, []);
}

/** Undefined for buttons, both in the frame and those that look like a field. */
export function fieldAround(pressed: Element) {
  const frame = pressed.closest('button, a, .input');
  return frame?.matches('textarea') ? (frame as HTMLTextAreaElement) : frame?.querySelector('input');
}

const isRetyped = (field: Element) => field.matches('.search input, [data-retyped]');

/** Also true for a click on the field's label, which focuses the field. */
function isBesideText({ clientX, clientY }: MouseEvent, field: Element) {
  const caret = document.caretPositionFromPoint?.(clientX, clientY);
  if (!caret) return false;
  const place = caret.offsetNode === field && caret.getClientRect();
  return !place || Math.abs(place.x - clientX) > REACH_PX;
}
