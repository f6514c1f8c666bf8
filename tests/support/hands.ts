import type { Browser, JSHandle, Keyboard, Locator, Page } from 'playwright-core';

type Hands = Pick<Locator, 'fill' | 'click' | 'press'>;

/**
 * Makes Playwright work like a person: `fill` clicks the field and types, and a click, Enter or the space bar is pressed
 * again if it was ignored, as everything ignores presses that has just opened.
 */
export async function giveHands(browser: Browser) {
  const page = await browser.newPage();
  const locator: Hands = Object.getPrototypeOf(page.locator('body'));
  const keyboard: Pick<Keyboard, 'press'> = Object.getPrototypeOf(page.keyboard);
  await page.close();
  const script = { fill: locator.fill, click: locator.click, press: keyboard.press };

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
    const click = () => script.click.call(this, options);
    if (options?.trial) return click();
    await untilHeard(await this.evaluateHandle(listen, 'pointerdown', options), click);
  };

  locator.press = async function (this: Locator, key, options) {
    await this.focus(options);
    return this.page().keyboard.press(key, options);
  };

  keyboard.press = async function (this: Keyboard & { _page: Page }, key, options) {
    const press = () => script.press.call(this, key, options);
    if (!['Enter', ' ', 'Space'].includes(key)) return press();
    const root = this._page.locator(':root');
    await untilHeard(await root.evaluateHandle(listen, 'keydown'), press);
  };
}

type Heard = { isPressed: boolean };

function listen({ ownerDocument }: Element, type: string): Heard {
  const heard = { isPressed: false };
  const hear = () => {
    heard.isPressed = true;
  };
  ownerDocument.addEventListener(type, hear, { capture: true, once: true });
  return heard;
}

/** A press that loads another page counts as heard. */
async function untilHeard(heard: JSHandle<Heard>, press: () => Promise<void>) {
  do await press();
  while (!(await heard.evaluate(({ isPressed }) => isPressed).catch(() => true)));
}

/** Longer texts are pasted. */
const LONGEST_TYPED = 200;

/**
 * `retyped`: the field selects its text when it gets the focus, so users just type. `text`: they select the old text
 * first. `picked`: nothing is typed.
 */
function kindOfField(field: Element) {
  if (!field.matches('textarea, input:not([type=file], [type=color], [type=range])')) return 'picked';
  const isRetyped = field !== document.activeElement && field.matches('.search input, [data-retyped]');
  return isRetyped ? 'retyped' : 'text';
}
