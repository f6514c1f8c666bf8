import { api } from './api.ts';

/** Opens an address in the person's browser, or, where the system has none to offer, in a new window. */
export async function openInBrowser(url: string) {
  const opened = await api.shell.openExternal(url).catch(() => undefined);
  if (!opened?.ok) window.open(url, '_blank', 'noopener,noreferrer');
}
