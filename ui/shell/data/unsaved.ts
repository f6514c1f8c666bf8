import { useEffect, useEffectEvent, useRef } from 'react';

const drafts = new Set<() => boolean>();

/** Whether something that was typed would be lost with the page. */
export const hasUnsaved = () => [...drafts].some(isUnsaved => isUnsaved());

/** The person has agreed to lose it: while its page fades out, he is not asked again. */
export const giveUpUnsaved = () => drafts.clear();

export const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other);

/**
 * Whoever leaves the page is asked first while `values` differ from what is stored: the answered ref's, which begins
 * as the first values and is set when they have been saved.
 */
export function useUnsaved<V>(values: V, isShown = true) {
  const stored = useRef(values);
  const differs = useEffectEvent(() => isShown && differ(values, stored.current));
  useEffect(() => {
    const isUnsaved = () => differs();
    drafts.add(isUnsaved);
    return () => {
      drafts.delete(isUnsaved);
    };
  }, []);
  return stored;
}
