import { useEffect } from 'react';

export const TEXT = 'textarea, input:not([type=checkbox], [type=radio], [type=file])';

/** While the user types, nothing else may take the focus. */
export const isWriting = () => Boolean(document.activeElement?.matches(TEXT));

let written: HTMLElement | null = null;

/** The field in which the user typed last, if it is still on the page. */
export const lastWritten = () => (written?.isConnected ? written : null);

/** Mounted once. */
export function useLastWritten() {
  useEffect(() => {
    const remember = ({ target }: Event) => {
      if ((target as Element).matches(TEXT)) written = target as HTMLElement;
    };
    window.addEventListener('input', remember);
    return () => window.removeEventListener('input', remember);
  }, []);
}
