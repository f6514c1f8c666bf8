import type { Browser, Keyboard, Locator, Page } from 'playwright-core';

type Hands = Pick<Locator, 'fill' | 'click' | 'press'>;

/**
 * Gives the tests of a browser a person's hands. What they fill is clicked and typed, and so finds whatever a caret, a
 * key or a listener does to it; they press everything twice, as many people do; and they answer what they have seen.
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
    const isPressedTwice = await this.evaluate(takesDoubleClicks, undefined, options);
    const press = isPressedTwice && options?.clickCount !== 1 ? this.dblclick : script.click;
    const heard = await this.evaluateHandle(listen, undefined, options);
    do {
      // The hand has gone elsewhere since the last press.
      await this.page().mouse.move(0, 0);
      await press.call(this, options);
      // What has changed in this very moment takes no press yet, and people press again.
    } while (!options?.trial && !(await heard.evaluate(({ isPressed }) => isPressed).catch(() => true)));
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

/**
 * Whoever writes doesn't look, but nobody answers a question in the moment in which it comes, nor tries the same again
 * before having read why it has failed.
 */
function untilSeen() {
  const field = document.activeElement as HTMLInputElement | null;
  const isText = field?.matches('textarea, input:not([type=checkbox], [type=radio])');
  const isWritten = isText && field?.dataset.entered !== field?.value;
  if (isText && field) field.dataset.entered = field.value;
  return isWritten || new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve, 350)));
}

/** Longer texts are pasted. */
const LONGEST_TYPED = 200;

/** Over a number, a time or a search people just type; what they are writing, and another text, they select first. */
function kindOfField(field: Element) {
  if (!field.matches('textarea, input:not([type=file], [type=color], [type=range])')) return 'picked';
  const isRetyped = field !== document.activeElement && field.matches('.search input, [data-retyped]');
  return isRetyped ? 'retyped' : 'text';
}

/** Not where the second press counts: in texts it selects a word, and of an arrow it is the next. */
const takesDoubleClicks = (element: Element) =>
  !element.closest(
    'textarea, input:not([type=checkbox], [type=radio]), .pager, .month > header, .fc-toolbar',
  );
