import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { takesNoPressYet } from './just-opened.ts';

/**
 * Gives the focus back to `opener` in the moment in which its list closes. Left to itself the list does so once it has
 * gone, and on a slow computer the next keys are lost meanwhile. Answers what the list's content needs for it.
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
    takesNoPressYet(content);
  }, []);
  return {
    ref: attach,
    onCloseAutoFocus(event: Event) {
      event.preventDefault();
      // The press beside the list that has closed it took the focus away again. By now it may be open anew.
      if (!wasOpen.current) giveBack(opener.current, list.current);
    },
  };
}

/** Unless another field has it: on a touch screen, the tap that closes a list has led there already. */
function giveBack(opener: HTMLElement | null, list: HTMLElement | null) {
  const { activeElement } = document;
  const isLost = !activeElement || activeElement.contains(opener) || list?.contains(activeElement);
  if (isLost) opener?.focus({ preventScroll: true });
}
