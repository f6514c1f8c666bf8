import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Random } from '../../local/sample/random.ts';
import { EXPECTED_MS, SEEN_MS } from '../../ui/shell/kit/presses/index.ts';

/** A press, and what the page had shown at its place until then. */
interface Press {
  what: string;
  /** For how long it had lain there, and whether the hand had set out for it only then. */
  stoodMs: number;
  isAimed: boolean;
  isHeard: boolean;
  /** How long the page has lately taken to draw: in between, a press may count or not. */
  frameMs: number;
}

interface Watch {
  place: { x: number; y: number };
  what: string;
  since: number;
  setOutAt: number;
  frameMs: number;
  presses: Press[];
  /** The hand goes to what it sees there now. */
  aimAt: (place: Watch['place']) => void;
}

declare const watch: Watch;

const PRESSES = 40;
/** From one to the next. */
const A_BUTTON_PX = 20;

/**
 * The hand of somebody who works quickly, knows the page and makes no slips. What lies at the place for which it is
 * bound is noted frame by frame, from the next page on that loads.
 */
export async function followHand(page: Page) {
  await page.addInitScript(watchPlace);

  /** Presses some of the `buttons`, or at the same place again, and closes what comes. Answers what was heard. */
  async function work(random: Random, buttons: string, colleague: () => Promise<unknown>) {
    const all = page.locator(`${buttons}, .dialog button, [data-sonner-toast] [data-close-button]`);
    let place = { x: 0, y: 0 };
    for (let press = 0; press < PRESSES; press++) {
      if (random.chance(0.25)) await colleague();
      if (random.chance(0.6)) {
        const from = place;
        const places = await all.evaluateAll(placesInView);
        place =
          random.pick(places.filter(({ x, y }) => Math.hypot(x - from.x, y - from.y) > A_BUTTON_PX)) ?? from;
        if (place !== from) await page.evaluate(place => watch.aimAt(place), place);
      }
      await page.mouse.move(place.x, place.y);
      await page.mouse.click(place.x, place.y, { delay: 80 });
      await page.waitForTimeout(random.int(120, 550)); // she waits for nothing
    }
    const presses = await page.evaluate(() => watch.presses);
    expect(presses.filter(press => !isFair(press))).toEqual([]);
    return presses.filter(({ isHeard }) => isHeard);
  }
  return { work };
}

/** Nothing is lost that had stood for long enough, or that the hand had gone for, and nothing unseen is pressed. */
function isFair({ what, stoodMs, isAimed, isHeard, frameMs }: Press) {
  if (what.startsWith('-')) return true; // beside every button
  if (isAimed || stoodMs > SEEN_MS + frameMs) return isHeard;
  return stoodMs > EXPECTED_MS - frameMs || !isHeard;
}

const placesInView = (all: Element[]) =>
  all.flatMap(button => {
    const { x, y, width, height } = button.getBoundingClientRect();
    return y > 0 && y + height < innerHeight ? [{ x: x + width / 2, y: y + height / 2 }] : [];
  });

function watchPlace() {
  const watch: Watch = {
    place: { x: 0, y: 0 },
    what: '',
    since: 0,
    setOutAt: 0,
    frameMs: 0,
    presses: [],
    aimAt(place) {
      watch.place = place;
      look();
      watch.since = Number.NEGATIVE_INFINITY;
    },
  };
  Object.assign(window, { watch });
  let movedAt = 0;

  function look() {
    const target = document.elementFromPoint(watch.place.x, watch.place.y);
    const button = target?.closest('button, a, [role=menuitem]');
    const record = target?.closest('tr, li, article, .dialog');
    const about = record?.querySelector('bdi, h2, span, [data-title]')?.textContent ?? '-';
    const state = (button?.ariaExpanded ?? button?.ariaPressed) === 'true' ? ', on' : '';
    const what = `${button?.ariaLabel ?? button?.textContent ?? '-'}${state} | ${about}`;
    if (what !== watch.what) Object.assign(watch, { what, since: performance.now() });
  }
  let drawnAt = performance.now();
  function measure() {
    watch.frameMs = Math.max(50, 0.9 * watch.frameMs, 2 * (performance.now() - drawnAt));
  }
  (function follow() {
    look();
    measure();
    drawnAt = performance.now();
    requestAnimationFrame(follow);
  })();

  // Before the page's own listeners, which may drop the press; those on the document hear what is left.
  const hear = <E extends Event>(place: EventTarget, type: string, listener: (event: E) => void) =>
    place.addEventListener(type, listener as (event: Event) => void, true);
  hear<PointerEvent>(window, 'pointermove', ({ timeStamp, movementX, movementY }) => {
    if (!movementX && !movementY) return;
    if (timeStamp - movedAt > 100) watch.setOutAt = timeStamp;
    movedAt = timeStamp;
  });
  hear(window, 'pointerdown', ({ timeStamp, target }) => {
    look();
    measure();
    const { what, since, setOutAt, frameMs, presses } = watch;
    presses.push({ what, stoodMs: timeStamp - since, isAimed: setOutAt > since, isHeard: false, frameMs });
    movedAt = 0;
    // What has been done since is seen from the next frame on, also where the button looks the same again.
    if ((target as Element).closest('[aria-busy]')) watch.what = '';
  });
  hear(document, 'pointerdown', () => Object.assign(watch.presses.at(-1) ?? {}, { isHeard: true }));
}
