import type { Locator, Page } from 'playwright-core';

/**
 * A slow line between window and host, for one operation: its questions wait, and then their answers, until the test
 * lets them go on. It holds from the next time that the page is loaded. A file's last tests use it: from then on, all
 * calls of the page go by way of the test.
 */
export async function holdCalls(page: Page, name: string) {
  const held: (() => void)[] = [];
  const ids = new Set<number>();
  let isHolding = true;
  const pass = (isAbout: boolean, go: () => void) => (isHolding && isAbout ? held.push(go) : go());

  await page.routeWebSocket(/^ws:/, window => {
    const host = window.connectToServer();
    window.onMessage(message => {
      const question = typeof message === 'string' ? JSON.parse(message) : {};
      if (question.name === name) ids.add(question.id);
      pass(question.name === name, () => host.send(message));
    });
    host.onMessage(message => {
      const answer = typeof message === 'string' ? JSON.parse(message) : {};
      pass(ids.has(answer.id), () => window.send(message));
    });
  });
  return {
    held,
    /** One goes on by a step, to the host or back. They may overtake each other. */
    letGo: (place = 0) => held.splice(place, 1)[0]?.(),
    end() {
      isHolding = false;
      for (const go of held.splice(0)) go();
    },
  };
}

/** Presses one of those that are there in this moment, for an answer may take it away in the next. Tells which. */
export const pressAny = (buttons: Locator, draw: number) =>
  buttons.evaluateAll((all: HTMLElement[], draw) => {
    const button = all[draw % all.length];
    button?.click();
    return button?.ariaLabel ?? button?.textContent ?? '';
  }, draw);
