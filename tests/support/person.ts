import type { Locator, Page } from 'playwright-core';
import { controlsOf } from './controls.ts';

/** For tests that go from page to page without loading the window again. */
export function personAt(page: Page) {
  const main = page.getByRole('main');
  const controls = controlsOf(page);
  const { dialog, button } = controls;
  const showTab = (name: string) => page.getByRole('tab', { name }).click();

  return {
    ...controls,
    main,
    card: (text: string) => page.getByRole('article').filter({ hasText: text }),
    entry: (text: string) => main.getByRole('listitem').filter({ hasText: text }),

    /** Waits until the last page has gone, because it may have buttons with the same names. */
    async goTo(name: string, tab?: string) {
      const link = page.getByRole('navigation').getByRole('link', { name, exact: true });
      await link.click();
      await link.and(page.locator('[aria-current=page]')).waitFor();
      if (tab) await showTab(tab);
    },
    showTab,
    /** The first, because an empty page has two buttons for its main action. */
    press: (name: string) => button(name).first().click(),
    /** Presses a button of the dialog, and waits until the dialog is closed. */
    async submit(name: string) {
      await dialog.getByRole('button', { name, exact: true }).last().click();
      await dialog.waitFor({ state: 'detached' });
    },
    async fill(values: Record<string, string>) {
      for (const [name, value] of Object.entries(values)) {
        await page.getByRole('textbox', { name }).first().fill(value);
      }
    },
    attach: (name: string, mimeType: string, buffer: Buffer) =>
      page.setInputFiles('[type=file]', { name, mimeType, buffer }),

    sees: (text: string, within: Locator | Page = page) => within.getByText(text).first().waitFor(),
    /** Fails if the image can't be loaded. */
    untilDrawn: (image: Locator) => image.evaluate(element => (element as HTMLImageElement).decode()),
    /** The text of each card, in one line. */
    figures: async () =>
      (await page.getByRole('article').allInnerTexts()).map(text => text.replace(/\s+/g, ' ')),
  };
}
