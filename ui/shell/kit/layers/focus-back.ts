import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { ignoreEarlyPresses } from './just-opened.ts';

/**
 * Returns the focus to `opener` as soon as its list closes. Radix does it later, and on a slow computer the next keys
 * would be lost. The result is for the list's `Content`.
 */
export function useFocusBack(opener: RefObject<HTMLElement | null>, isOpen: boolean) {
  const wasOpen = useRef(false);
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (wasOpen.current && !isOpen) giveBack(opener.current, list.current);
    wasOpen.current = isOpen;
  }, [opener, isOpen]);
  const attach = useCallback((content: HTMLDivElement | null) => {
    if (content) list.current = content;
    ignoreEarlyPresses(content);
  }, []);
  return {
    ref: attach,
    onCloseAutoFocus(event: Event) {
      event.preventDefault();
      // Again, since a click outside the list has taken the focus away. Not if the list has been opened again.
      if (!wasOpen.current) giveBack(opener.current, list.current);
    },
  };
}

/** Not if another field has the focus: on a touch screen, the tap that closes the list can go there. */
function giveBack(opener: HTMLElement | null, list: HTMLElement | null) {
  const { activeElement } = document;
  const isLost = !activeElement || activeElement.contains(opener) || list?.contains(activeElement);
  if (isLost) opener?.focus({ preventScroll: true });
}
