import { readFile } from 'node:fs/promises';
import type { Locator } from 'playwright-core';

/** Presses a button and answers the CSV file that it offers. */
export async function downloadedCsv(button: Locator) {
  const [download] = await Promise.all([button.page().waitForEvent('download'), button.click()]);
  const text = await readFile(await download.path(), 'utf8');
  return { name: download.suggestedFilename(), lines: text.trim().split('\r\n') };
}
