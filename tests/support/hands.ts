import type { Browser, Locator } from 'playwright-core';

type Hands = Pick<Locator, 'fill' | 'click'>;

/**
 * Gives the tests of a browser a person's hands: what they fill is clicked and typed, and so finds whatever a caret, a
 * key or a listener does to it.
 */
export async function giveHands(browser: Browser) {
  const page = await browser.newPage();
  const locator: Hands = Object.getPrototypeOf(page.locator('body'));
  await page.close();
  const script = { fill: locator.fill, click: locator.click };

  locator.fill = async function (this: Locator, value, options) {
    const field = await this.evaluate(kindOfField, undefined, options);
    if (field === 'picked') return script.fill.call(this, value, options);
    await script.click.call(this, options);
    const { keyboard } = this.page();
    if (field === 'text' || !value) await keyboard.press('ControlOrMeta+A');
    if (!value) await keyboard.press('Backspace');
    else if (value.length > LONGEST_TYPED || value.includes('\n')) await keyboard.insertText(value);
    else await keyboard.type(value);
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
