import type { Locator, Page } from 'playwright-core';

/** What a person does and sees in a window, on whatever page. */
export function personAt(page: Page) {
  const main = page.getByRole('main');
  const dialog = page.getByRole('dialog');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const showTab = (name: string) => page.getByRole('tab', { name }).click();

  return {
    main,
    dialog,
    button,
    card: (text: string) => page.getByRole('article').filter({ hasText: text }),
    row: (text: string) => main.getByRole('listitem').filter({ hasText: text }),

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
    async pick(label: string, option: string) {
      await page.getByRole('combobox', { name: label }).last().click();
      await page.getByRole('option', { name: option }).click();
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
