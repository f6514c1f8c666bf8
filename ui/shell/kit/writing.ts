import { useEffect } from 'react';

export const TEXT = 'textarea, input:not([type=checkbox], [type=radio], [type=file])';

/** Whoever writes somewhere by now is not led elsewhere by what he pressed before. */
export const isWriting = () => Boolean(document.activeElement?.matches(TEXT));

let written: HTMLElement | null = null;

/** The text that was written in last, while it is on the page. */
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
