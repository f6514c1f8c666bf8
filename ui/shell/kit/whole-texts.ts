import { useEffect } from 'react';

/** Shows truncated texts in full in a tooltip. Mounted once. */
export function useWholeTexts() {
  useEffect(() => {
    document.addEventListener('mouseover', tellWhole);
    return () => document.removeEventListener('mouseover', tellWhole);
  }, []);
}

function tellWhole({ target }: MouseEvent) {
  const text = (target as Element).closest<HTMLElement>(
    '.truncate, .lines:not(td), [class*=line-clamp], .by-kind td > :is(bdi, a)',
  );
  if (!text || (text.title && !text.dataset.whole)) return; // it has a tooltip of its own
  const isCut = text.scrollWidth > text.clientWidth || text.scrollHeight > text.clientHeight + 4;
  text.title = isCut ? (text.textContent ?? '') : '';
  text.dataset.whole = 'true';
}
