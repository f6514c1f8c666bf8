import { useLayoutEffect, useRef } from 'react';
import type { ToastT } from 'sonner';
import { rest, SLIDE_MS } from './stray-presses.ts';

export const MOST_SHOWN = 4;

/** Such a toast would hide those behind it until they are gone. */
export const staysLong = ({ action, duration = 0 }: ToastT) => Boolean(action) || duration > 5000;

/**
 * What lies under toasts ends above them, or they would hide the names and buttons that are needed next: dialogs and
 * selection bars always, the page for those that stay long, and when the focus comes to a control that they cover.
 */
export function useRoomFor(toasts: ToastT[]) {
  const last = useRef(0);
  useLayoutEffect(() => {
    const height = heightOf(toasts);
    const layers = [...document.querySelectorAll<HTMLElement>('.dialog, .selection-bar')];
    const ends = layers.map(endOf);
    for (const layer of layers) keepRoom(layer.closest<HTMLElement>('.scrim') ?? layer, last.current, height);
    last.current = height;
    setHeight('--toasts', height);
    for (const [i, layer] of layers.entries()) if (endOf(layer) !== ends[i]) rest(layer, SLIDE_MS);
    endPageAbove(toasts.some(staysLong) ? height : 0);

    const uncover = ({ target }: FocusEvent) => {
      if (isCovered(target as Element, height)) endPageAbove(height, target as Element);
    };
    window.addEventListener('focusin', uncover);
    return () => window.removeEventListener('focusin', uncover);
  }, [toasts]);
}

const setHeight = (name: string, height: number) =>
  document.documentElement.style.setProperty(name, `${height}px`);

const endOf = ({ offsetTop, offsetHeight }: HTMLElement) => offsetTop + offsetHeight;

/** Once it has made room it stays where it is: when the toasts go, nothing moves under a press. */
function keepRoom({ style }: HTMLElement, before: number, now: number) {
  const kept = Number.parseFloat(style.getPropertyValue('--room')) || before;
  style.setProperty('--room', `${Math.max(kept, now)}px`);
}

function endPageAbove(height: number, control?: Element) {
  const page = document.querySelector('.page:not(.leaving)');
  const place = page?.scrollTop;
  setHeight('--toasts-on-page', height);
  control?.scrollIntoView({ block: 'nearest' });
  if (page && page.scrollTop !== place) rest(page, SLIDE_MS);
}

const shownToast = () => document.querySelector<HTMLElement>('[data-sonner-toast]:not([data-removed=true])');

/** What is being pressed can be seen, and stays where it is. */
function isCovered(control: Element, height: number) {
  const toast = shownToast()?.getBoundingClientRect();
  if (!toast || !control.matches('.page *:not(:active)')) return false;
  const { left, right, bottom } = control.getBoundingClientRect();
  return bottom > innerHeight - height && left < toast.right && right > toast.left;
}

/** With the gaps below and above. Those that go soon lie on each other, and only the edges of the others show. */
function heightOf(toasts: ToastT[]) {
  const front = shownToast();
  if (!front || toasts.length === 0) return 0;
  const spread = document.querySelector<HTMLElement>('.toasts');
  const edges = 14 * (Math.min(toasts.length, MOST_SHOWN) - 1);
  return 28 + (spread ? spread.offsetHeight : front.offsetHeight + edges);
}
