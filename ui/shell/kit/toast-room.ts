import { useLayoutEffect, useRef } from 'react';
import type { ToastT } from 'sonner';

export const MOST_SHOWN = 4;

/** Such a toast would hide those behind it until they are gone. */
export const staysLong = ({ action, duration = 0 }: ToastT) => Boolean(action) || duration > 5000;

/**
 * What lies under toasts ends above them, or they would hide the names and buttons that are needed next: dialogs and
 * selection bars always, the page for those that stay long, and when the Tab key leads to a control that they cover.
 */
export function useRoomFor(toasts: ToastT[]) {
  const last = useRef(0);
  useLayoutEffect(() => {
    const height = heightOf(toasts);
    for (const layer of document.querySelectorAll<HTMLElement>('.dialog, .selection-bar')) {
      keepRoom(layer.closest<HTMLElement>('.scrim') ?? layer, last.current, height);
    }
    last.current = height;
    setHeight('--toasts', height);
    const onPage = toasts.some(staysLong) ? height : 0;
    endPageAbove(onPage);

    const listening = new AbortController();
    const { signal } = listening;
    const uncover = ({ target }: FocusEvent) => {
      const control = target as Element;
      if (!isCovered(control, height)) return;
      endPageAbove(height);
      control.scrollIntoView({ block: 'nearest' });
    };
    window.addEventListener('focusin', uncover, { signal });
    window.addEventListener('scroll', () => endPageAbove(onPage), { capture: true, signal });
    return () => listening.abort();
  }, [toasts]);
}

const setHeight = (name: string, height: number) =>
  document.documentElement.style.setProperty(name, `${height}px`);

const heightAt = ({ style }: HTMLElement, name: string) =>
  Number.parseFloat(style.getPropertyValue(name)) || 0;

/** Once it has made room it stays where it is: when the toasts go, nothing moves under a press. */
function keepRoom(layer: HTMLElement, before: number, now: number) {
  layer.style.setProperty('--room', `${Math.max(heightAt(layer, '--room') || before, now)}px`);
}

/** Of the room that it had made, a page that stands at its end keeps what would let it slide down under the hand. */
function endPageAbove(height: number) {
  const page = document.querySelector('.page:not(.leaving)');
  const last = heightAt(document.documentElement, '--toasts-on-page');
  const isInPlace = !page?.scrollTop;
  const below = isInPlace ? last : page.scrollHeight - page.clientHeight - page.scrollTop;
  setHeight('--toasts-on-page', Math.max(height, last - below));
}

const shownToast = () => document.querySelector<HTMLElement>('[data-sonner-toast]:not([data-removed=true])');

/** Whoever works with the mouse sees what he presses, and it stays where it is. */
function isCovered(control: Element, height: number) {
  const toast = shownToast()?.getBoundingClientRect();
  if (!toast || !control.matches('.page :focus-visible:not(:active, [tabindex="-1"])')) return false;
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
