import { api } from './api.ts';

/** Falls back to a new window if the system has no browser. */
export async function openInBrowser(url: string) {
  const opened = await api.shell.openExternal(url).catch(() => undefined);
  if (!opened?.ok) window.open(url, '_blank', 'noopener,noreferrer');
}
