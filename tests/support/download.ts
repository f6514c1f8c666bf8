/*
 * Turns a download into its file name and an array of lines.
 */
import { readFile } from 'node:fs/promises';
import type { Locator } from 'playwright-core';

/** Presses the button and returns the downloaded file. */
export async function downloadedCsv(button: Locator) {
  // The wait starts before the click, so the event can't be missed.
  const [download] = await Promise.all([button.page().waitForEvent('download'), button.click()]);
  const text = await readFile(await download.path(), 'utf8');
  return { name: download.suggestedFilename(), lines: text.trim().split('\r\n') };
}
