import { useEffect } from 'react';

export const TEXT = 'textarea, input:not([type=checkbox], [type=radio], [type=file])';

/** While the user types, nothing else may take the focus. */
export const isWriting = () => Boolean(document.activeElement?.matches(TEXT));

let written: HTMLElement | null = null;

/** The field in which the user typed last, if it is still on the page. */
export const lastWritten = () => (written?.isConnected ? written : null);

/** Mounted once. */
export function useWriting() {
  useEffect(() => {
    window.addEventListener('input', remember);
    window.addEventListener('beforeinput', keepOtherFields);
    return () => {
      window.removeEventListener('input', remember);
      window.removeEventListener('beforeinput', keepOtherFields);
    };
  }, []);
}

function remember({ target }: Event) {
  if ((target as Element).matches(TEXT)) written = target as HTMLElement;
}

/**
 * The browser has one history for all fields: Ctrl+Z would go on in another field, out of sight. That field gets the focus
 * first, and the next Ctrl+Z changes it.
 */
function keepOtherFields(event: InputEvent) {
  if (!event.inputType.startsWith('history') || event.target === document.activeElement) return;
  event.preventDefault();
  const field = event.target as HTMLElement;
  if (!field.closest('[aria-hidden=true]')) field.focus(); // it isn't behind a dialog
}
