import type { Locator, Page } from 'playwright-core';

/** Finds things by role and name, as a person would. */
export const controlsOf = (page: Page) => ({
  dialog: page.getByRole('dialog'),
  button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
  row: (text: string) => page.getByRole('row').filter({ hasText: text }),

  /** Opens the menu of a row or card, and presses an item. */
  async choose(record: Locator, item: string) {
    await record.getByRole('button', { name: 'إجراءات' }).click();
    await page.getByRole('menuitem', { name: item }).click();
  },

  /** Picks an option of the select with this label. */
  async pick(label: string, option: string) {
    await page.getByRole('combobox', { name: label }).click();
    await page.getByRole('option', { name: option }).click();
  },
});
