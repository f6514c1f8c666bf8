import type { Locator, Page } from 'playwright-core';

/** What most tests of the screens look for and do, by role and name, as a person would. */
export const controlsOf = (page: Page) => ({
  dialog: page.getByRole('dialog'),
  button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
  row: (text: string) => page.getByRole('row').filter({ hasText: text }),

  /** An item of the menu of a row or a card. */
  async choose(record: Locator, item: string) {
    await record.getByRole('button', { name: 'إجراءات' }).click();
    await page.getByRole('menuitem', { name: item }).click();
  },

  /** An option of the select with that label. */
  async pick(label: string, option: string) {
    await page.getByRole('combobox', { name: label }).click();
    await page.getByRole('option', { name: option }).click();
  },
});
