import type { Locator, Page } from 'playwright-core';
import { controlsOf } from './controls.ts';

/** The controls, and what else a person needs who goes from page to page without loading the window anew. */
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

    /** Follows a link of the sidebar until the last page, which may have buttons of the same names, has gone. */
    async goTo(name: string, tab?: string) {
      const link = page.getByRole('navigation').getByRole('link', { name, exact: true });
      await link.click();
      await link.and(page.locator('[aria-current=page]')).waitFor();
      if (tab) await showTab(tab);
    },
    showTab,
    /** An empty page offers its main action twice. */
    press: (name: string) => button(name).first().click(),
    /** Presses the dialog's button that ends it. */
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
    /** Fails for an image whose file doesn't come. */
    untilDrawn: (image: Locator) => image.evaluate(element => (element as HTMLImageElement).decode()),
    /** Each card of the page as one line. */
    figures: async () =>
      (await page.getByRole('article').allInnerTexts()).map(text => text.replace(/\s+/g, ' ')),
  };
}
