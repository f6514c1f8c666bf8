import type { Browser, Locator } from 'playwright-core';

type Hands = Pick<Locator, 'click'>;

/** Gives the tests of a browser a person's hands: they press everything twice, as many people do. */
export async function giveHands(browser: Browser) {
  const page = await browser.newPage();
  const locator: Hands = Object.getPrototypeOf(page.locator('body'));
  await page.close();
  const script = { click: locator.click };

  locator.click = async function (this: Locator, options) {
    const isPressedTwice = await this.evaluate(takesDoubleClicks, undefined, options);
    // Nobody is so quick with the next press, and were it at the same place, it would belong to this one.
    await this.page().mouse.move(0, 0);
    return isPressedTwice ? this.dblclick(options) : script.click.call(this, options);
  };
}

/** Not where the second press counts: in texts it selects a word, and on what is pressed in a row it is the next. */
const takesDoubleClicks = (element: Element) =>
  !element.closest('textarea, input:not([type=checkbox], [type=radio]), [data-repeats]');
