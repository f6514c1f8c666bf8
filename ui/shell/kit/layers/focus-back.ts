import { type RefObject, useEffect, useRef } from 'react';

/**
 * Gives the focus back to `opener` in the moment in which its list closes. Left to itself the list does so once it has
 * gone, and on a slow computer the next keys are lost meanwhile. Answers what the list's content needs for it.
 */
export function useFocusBack(opener: RefObject<HTMLElement | null>, isOpen: boolean) {
  const wasOpen = useRef(false);
  useEffect(() => {
    if (wasOpen.current && !isOpen) opener.current?.focus({ preventScroll: true });
    wasOpen.current = isOpen;
  }, [opener, isOpen]);
  return {
    onCloseAutoFocus(event: Event) {
      event.preventDefault();
      // The press beside the list that has closed it took the focus away again.
      if (document.activeElement === document.body) opener.current?.focus({ preventScroll: true });
    },
  };
}
