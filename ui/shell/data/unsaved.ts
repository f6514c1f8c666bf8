import { useEffect, useEffectEvent, useRef } from 'react';

const drafts = new Set<() => boolean>();

/** Whether something that was typed would be lost with the page. */
export const hasUnsaved = () => [...drafts].some(isUnsaved => isUnsaved());

/** The person has agreed to lose it: while its page fades out, he is not asked again. */
export const giveUpUnsaved = () => drafts.clear();

/**
 * Whoever leaves the page is asked first when `values` are not as they were, or as the answered function was last
 * told that they are stored.
 */
export function useUnsaved<V>(values: V, isShown = true) {
  const stored = useRef(values);
  const differs = useEffectEvent(() => isShown && JSON.stringify(values) !== JSON.stringify(stored.current));
  useEffect(() => {
    const isUnsaved = () => differs();
    drafts.add(isUnsaved);
    return () => {
      drafts.delete(isUnsaved);
    };
  }, []);
  return (saved: V) => {
    stored.current = saved;
  };
}
