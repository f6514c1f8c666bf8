import { useEffect } from 'react';
import { followFocus } from './focus.ts';
import { watchPage } from './page.ts';
import { followPointer } from './pointer.ts';

export { SEEN_MS, TEXT } from './page.ts';
export { EXPECTED_MS, hasSetOutSince } from './pointer.ts';

/**
 * A press, Enter or Space counts if what it goes to has been there, and the same, for long enough to be seen, or if the
 * hand has set out for it since. So nobody presses the row that has just moved up or the question that has just come,
 * nor with the second half of a double click what the first has opened. Typing always counts, and so do the clicks of a
 * screen reader. Mounted once.
 */
export function usePresses() {
  useEffect(() => {
    const unmounted = new AbortController();
    const first = { capture: true, signal: unmounted.signal };
    const page = watchPage(first.signal);
    page.tell(followPointer(page, first), followFocus(page, first));
    return () => unmounted.abort();
  }, []);
}
