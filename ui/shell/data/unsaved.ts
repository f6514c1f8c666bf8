import { useEffect, useEffectEvent, useRef } from 'react';

/** What tells whether something is unsaved, and the id of the card that it stands in, where one is known. */
const drafts = new Map<() => boolean, string | undefined>();

/** Whether something that was typed would be lost with the page. */
export const hasUnsaved = () => [...drafts.keys()].some(isUnsaved => isUnsaved());

/** The cards that hold something unsaved: a page's own button may save less than all that it shows. */
export const unsavedCards = () =>
  [...drafts].flatMap(([isUnsaved, id]) => (id && isUnsaved() && document.getElementById(id)) || []);

/** The person has agreed to lose it: while its page fades out, he is not asked again. */
export const giveUpUnsaved = () => drafts.clear();

export const differ = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other);

/**
 * Whoever leaves the page is asked first while `values` differ from what is stored: the answered ref's, which begins
 * as the first values and is set when they have been saved.
 */
export function useUnsaved<V>(values: V, isShown = true, cardId?: string) {
  const stored = useRef(values);
  const differs = useEffectEvent(() => isShown && differ(values, stored.current));
  useEffect(() => {
    const isUnsaved = () => differs();
    drafts.set(isUnsaved, cardId);
    return () => {
      drafts.delete(isUnsaved);
    };
  }, [cardId]);
  return stored;
}
