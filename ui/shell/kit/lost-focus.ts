import { useEffect } from 'react';
import { TEXT } from './presses/index.ts';

/** Whoever writes somewhere by now is not led elsewhere by what he pressed before. */
export const isWriting = () => Boolean(document.activeElement?.matches(TEXT));

let written: HTMLElement | null = null;

/** The text that was written in last, while it is on the page. */
export const lastWritten = () => (written?.isConnected ? written : null);

/**
 * What is pressed may give way to something else: a button to the field that it opens, a form to its outcome. The
 * focus then goes to where that stands, or whoever works by ear or keyboard begins again at the top of the window.
 * Dialogs see to their own. Mounted once.
 */
export function useLostFocus() {
  useEffect(() => {
    /** What was used last, and all that is around it in the page, from the inside out. */
    let places: HTMLElement[] = [];
    const remember = ({ target }: Event) => {
      places = [];
      let place = (target as Element).closest<HTMLElement>(
        '#root :is(a, button, input, textarea, [tabindex])',
      );
      for (; place && place.id !== 'root'; place = place.parentElement) places.push(place);
    };
    const rememberText = ({ target }: Event) => {
      if ((target as Element).matches(TEXT)) written = target as HTMLElement;
    };
    const changes = new MutationObserver(() => {
      if (document.activeElement !== document.body || places[0]?.isConnected !== false) return;
      const left = places.find(place => place.isConnected);
      places = [];
      if (left) enter(left);
    });
    changes.observe(document.body, { childList: true, subtree: true });
    window.addEventListener('focusin', remember);
    window.addEventListener('input', rememberText);
    window.addEventListener('pointerdown', remember, true);
    return () => {
      changes.disconnect();
      window.removeEventListener('focusin', remember);
      window.removeEventListener('input', rememberText);
      window.removeEventListener('pointerdown', remember, true);
    };
  }, []);
}

function enter(place: HTMLElement) {
  if (!place.hasAttribute('tabindex')) {
    Object.assign(place, { tabIndex: -1 }).style.outline = 'none';
    place.addEventListener('blur', () => place.removeAttribute('tabindex'), { once: true });
  }
  place.focus({ preventScroll: true });
}
