import { useEffect, useEffectEvent } from 'react';

/** Runs `act` on Ctrl or Cmd with this capital letter. If it returns false, the key is left to the browser. */
export function useShortcut(letter: string, act: () => boolean) {
  const run = useEffectEvent(act);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const isLetter = event.key.toUpperCase() === letter || event.code === `Key${letter}`; // for an Arabic keyboard layout
      if (isLetter && (event.ctrlKey || event.metaKey) && run()) event.preventDefault();
    };
    // In the capture phase, since a form that is being saved stops all keys.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [letter]);
}
