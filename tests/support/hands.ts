import type { Browser, Keyboard, Locator, Page } from 'playwright-core';

type Hands = Pick<Locator, 'fill' | 'click' | 'press'>;

/**
 * Gives the tests of a browser a person's hands. What they fill is clicked and typed, and so finds whatever a caret, a
 * key or a listener does to it; and they answer what they have seen.
 */
export async function giveHands(browser: Browser) {
  const page = await browser.newPage();
  const locator: Hands = Object.getPrototypeOf(page.locator('body'));
  const keyboard: Pick<Keyboard, 'press' | 'down'> = Object.getPrototypeOf(page.keyboard);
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
    const heard = await this.evaluateHandle(listen, undefined, options);
    do await script.click.call(this, options);
    while (
      // What has just opened takes no press yet, and people press again.
      !options?.trial &&
      !(await heard.evaluate(({ isPressed }) => isPressed).catch(() => true))
    );
  };

  locator.press = async function (this: Locator, key, options) {
    await this.focus(options);
    return this.page().keyboard.press(key, options);
  };

  for (const way of ['press', 'down'] as const) {
    const use = keyboard[way];
    keyboard[way] = async function (this: Keyboard & { _page?: Page }, key: string, options?: object) {
      if (['Enter', ' ', 'Space'].includes(key)) await this._page?.evaluate(untilSeen);
      return use.call(this, key, options);
    };
  }
}

function listen({ ownerDocument }: Element) {
  const heard = { isPressed: false };
  const hear = () => {
    heard.isPressed = true;
  };
  ownerDocument.addEventListener('pointerdown', hear, { capture: true, once: true });
  return heard;
}

/** Nobody answers a question in the moment in which it comes. Whoever writes doesn't look. */
function untilSeen() {
  const isText = document.activeElement?.matches('textarea, input:not([type=checkbox], [type=radio])');
  const layer = document.querySelector('.dialog, .floating');
  return isText || !layer || new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve, 300)));
}

/** Longer texts are pasted. */
const LONGEST_TYPED = 200;

/** Over a number, a time or a search people just type; what they are writing, and another text, they select first. */
function kindOfField(field: Element) {
  if (!field.matches('textarea, input:not([type=file], [type=color], [type=range])')) return 'picked';
  const isRetyped = field !== document.activeElement && field.matches('.search input, [data-retyped]');
  return isRetyped ? 'retyped' : 'text';
}
