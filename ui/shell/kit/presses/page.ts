/** Nobody sees what has come, and means it with a press, any sooner. */
export const SEEN_MS = 300;
/** To look back on, also where a press arrives late. */
const MOST_CHANGES = 100;

export const TEXT = 'textarea, input:not([type=checkbox], [type=radio], [type=file])';
export const CONTROL = 'button, a, [role=option], [role^=menuitem]';
/** With what is in it, all that a control says of itself. */
const STATES = ['aria-label', 'aria-busy', 'aria-checked', 'aria-expanded', 'aria-pressed'];

export interface Change {
  records: MutationRecord[];
  /** What a press brings up is expected from that press on, though it is drawn later. */
  causedAt: number;
  drawnAt: number;
}

/** What a press would go to, and which change made it so. */
export interface Sight {
  thing?: Element | null;
  since: Change;
}

export const LONG_AGO: Change = {
  records: [],
  causedAt: Number.NEGATIVE_INFINITY,
  drawnAt: Number.NEGATIVE_INFINITY,
};

export function justNow(): Change {
  const now = performance.now();
  return { records: [], causedAt: now, drawnAt: now };
}

export type Page = ReturnType<typeof watchPage>;

/** What has changed there of late. */
export function watchPage(signal: AbortSignal) {
  let recent: Change[] = [];
  let looks: ((change: Change) => void)[] = [];
  let led = LONG_AGO;
  let pressedAt: number | undefined;

  function draw(change: Change) {
    if (change.drawnAt < Number.POSITIVE_INFINITY) return;
    change.drawnAt = performance.now();
    for (const look of looks) look(change);
  }
  const observer = new MutationObserver(records => {
    const causedAt = pressedAt ?? performance.now();
    const change = { records, causedAt, drawnAt: Number.POSITIVE_INFINITY };
    recent = [...recent.slice(-MOST_CHANGES), change];
    requestAnimationFrame(() => draw(change));
  });
  observer.observe(document.body, { childList: true, characterData: true, attributes: true, subtree: true });
  signal.addEventListener('abort', () => observer.disconnect());

  return {
    tell(...those: typeof looks) {
      looks = those;
    },
    /** Looks at what a press may find before it has been drawn. */
    catchUp: () => recent.forEach(draw),
    /** Until the next drawing, all that changes is the outcome of a press. */
    expectOutcome({ timeStamp }: Event) {
      pressedAt = timeStamp;
      requestAnimationFrame(() => {
        pressedAt = undefined;
      });
    },
    /** Something has been drawn since. */
    hasAnswered: ({ timeStamp }: Event) =>
      recent.some(({ causedAt, drawnAt }) => causedAt >= timeStamp && drawnAt < Number.POSITIVE_INFINITY),
    /** Not by that press itself. */
    hasTurned: (thing: Element, { timeStamp }: Event) =>
      recent.some(change => change.causedAt > timeStamp && turns(change, thing)),
    /** A text that has just come has taken the focus, and whoever brought it up writes there next. */
    leadsTo(change: Change) {
      led = change;
    },
    lastLead: () => led,
    lastChangeOf: (thing: Element) =>
      recent.findLast(
        change => turns(change, thing) || change.records.some(record => moves(record, thing)),
      ) ?? LONG_AGO,
  };
}

/** A button has become another, if only for as long as it was busy. */
const turns = ({ records }: Change, thing: Element) =>
  thing.matches(CONTROL) &&
  records.some(
    ({ attributeName, target }) =>
      thing.contains(target) && (!attributeName || STATES.includes(attributeName)),
  );

/** It has come, or stands behind a place where something came or went. */
function moves({ target, addedNodes, nextSibling }: MutationRecord, thing: Element) {
  if ([...addedNodes].some(node => node.contains(thing))) return true;
  // Layers lie above the page, and move nothing.
  if (target === document.body || !target.contains(thing) || !nextSibling?.isConnected) return false;
  const isBehind = nextSibling.compareDocumentPosition(thing) & Node.DOCUMENT_POSITION_FOLLOWING;
  return isBehind > 0 || nextSibling.contains(thing);
}

/** The same sight, unless something else is there by now, or the same as another. */
export function lookAgain(sight: Sight, target: Element | null, change: Change): Sight {
  const thing = target && thingOf(target);
  const isSame = thing === sight.thing && !(thing && turns(change, thing));
  return isSame ? sight : { thing, since: change };
}

/** The control, or else the row, of which this is a part. A label is its control's. */
export function thingOf(target: Element) {
  const label = target.closest('label');
  return (
    label?.control ?? target.closest(CONTROL) ?? target.closest('input, textarea, tr, li, article') ?? target
  );
}

/** Nor does it take the focus along. */
export function drop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}
