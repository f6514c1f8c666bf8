/*
 * Hands a web address to the desktop to open, and reports refusals and failures as a value rather
 * than an exception.
 */
import { desktop } from '../lib/installation/desktop.ts';
import { register } from '../lib/registry.ts';

export const shellOperations = {
  /** Never throws: `ok` says whether the address was opened. */
  async openExternal(input: { url: string }): Promise<{ ok: boolean; error?: string }> {
    const address = String(input?.url ?? '').trim();
    if (!address) return { ok: false, error: 'url is required' };
    if (!/^https?:\/\//i.test(address)) return { ok: false, error: 'only http/https URLs are allowed' };
    try {
      await desktop.openExternal(address);
      return { ok: true };
    } catch (error) {
      console.error('[shell.openExternal]', error);
      return { ok: false, error: error instanceof Error ? error.message : String(error) };
    }
  },
};

export function registerShellHandlers() {
  register('shell', shellOperations, ['openExternal']);
}
