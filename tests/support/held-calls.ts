import type { Locator, Page } from 'playwright-core';

/**
 * Holds back the requests and replies of one operation until the test releases them, as on a slow line. It begins when
 * the page is loaded again, and can't be removed from the page: so only the last tests of a file should use it.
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
    /** Releases one request or reply. Any order is possible. */
    letGo: (place = 0) => held.splice(place, 1)[0]?.(),
    end() {
      isHolding = false;
      for (const go of held.splice(0)) go();
    },
  };
}

/** Finds and presses a button in one step, because a reply could remove it in between. Returns its name. */
export const pressAny = (buttons: Locator, draw: number) =>
  buttons.evaluateAll((all: HTMLElement[], draw) => {
    const button = all[draw % all.length];
    button?.click();
    return button?.ariaLabel ?? button?.textContent ?? '';
  }, draw);
