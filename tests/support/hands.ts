import type { Browser, Keyboard, Locator, Page } from 'playwright-core';

type Hands = Pick<Locator, 'fill' | 'click' | 'press'>;

/**
 * Makes Playwright work like a person: `fill` clicks the field and types, and Enter and the space bar are only pressed
 * after the user had time to see a dialog or menu.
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
      // Something that has just opened ignores presses, so users press again.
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

/** In a text field Enter is pressed at once. In a dialog or menu the user first reads what it says. */
export function untilSeen() {
  const isText = document.activeElement?.matches('textarea, input:not([type=checkbox], [type=radio])');
  const layer = document.querySelector('.dialog, .floating');
  return isText || !layer || new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve, 300)));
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
