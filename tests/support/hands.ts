import type { Browser, Locator } from 'playwright-core';

type Hands = Pick<Locator, 'fill' | 'click'>;

/**
 * Gives the tests of a browser a person's hands. What they fill is clicked and typed, and so finds whatever a caret, a
 * key or a listener does to it; and they press everything twice, as many people do.
 */
export async function giveHands(browser: Browser) {
  const page = await browser.newPage();
  const locator: Hands = Object.getPrototypeOf(page.locator('body'));
  await page.close();
  const script = { fill: locator.fill, click: locator.click };

  locator.fill = async function (this: Locator, value, options) {
    const field = await this.evaluate(kindOfField, undefined, options);
    if (field === 'picked') return script.fill.call(this, value, options);
    await this.click(options);
    const { keyboard } = this.page();
    if (field === 'text' || !value) await keyboard.press('ControlOrMeta+A');
    if (!value) await keyboard.press('Backspace');
    else if (value.length > LONGEST_TYPED || value.includes('\n')) await keyboard.insertText(value);
    else await keyboard.type(value);
  };

  locator.click = async function (this: Locator, options) {
    const isPressedTwice = await this.evaluate(takesDoubleClicks, undefined, options);
    // Nobody is so quick with the next press, and were it at the same place, it would belong to this one.
    await this.page().mouse.move(0, 0);
    return isPressedTwice ? this.dblclick(options) : script.click.call(this, options);
  };
}

/** Longer texts are pasted. */
const LONGEST_TYPED = 200;

/** Over a number, a time or a search people just type; what they are writing, and another text, they select first. */
function kindOfField(field: Element) {
  if (!field.matches('textarea, input:not([type=file], [type=color], [type=range])')) return 'picked';
  const isRetyped = field !== document.activeElement && field.matches('.search input, [data-retyped]');
  return isRetyped ? 'retyped' : 'text';
}

/** Not where the second press counts: in texts it selects a word, and on what is pressed in a row it is the next. */
const takesDoubleClicks = (element: Element) =>
  !element.closest('textarea, input:not([type=checkbox], [type=radio]), [data-repeats]');
