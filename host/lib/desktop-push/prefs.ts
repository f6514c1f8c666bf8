import type { Language } from '../../../common/texts.ts';
import { readText, replaceFile } from '../../files.ts';
import { userFile } from '../installation/desktop.ts';
import { parseJson } from '../outside.ts';

/** They belong to the device: the same switch and cursor serve whoever signs in on it. */
interface DesktopPushPrefs {
  enabled: boolean;
  /** The control service's clock at the last poll; the next one asks for what came after. */
  cursorMs: number;
  lang: Language;
}

const FILE = 'desktop-push-prefs.json';
const DEFAULT_PREFS: DesktopPushPrefs = { enabled: true, cursorMs: 0, lang: 'ar' };

let prefs: DesktopPushPrefs | undefined;

export function getDesktopPushPrefs() {
  prefs ??= readPrefs();
  return prefs;
}

export function setDesktopPushPrefs(patch?: { enabled?: unknown }) {
  return writePrefs(typeof patch?.enabled === 'boolean' ? { enabled: patch.enabled } : {});
}

export const setDesktopPushLanguage = (language: string) =>
  writePrefs({ lang: language === 'en' ? 'en' : 'ar' });

function readPrefs() {
  const stored = parseJson(readText(userFile(FILE)));
  return { ...DEFAULT_PREFS, ...(typeof stored === 'object' && stored) };
}

/** A change that can't be written still holds for this run. */
export function writePrefs(patch: Partial<DesktopPushPrefs>) {
  prefs = { ...getDesktopPushPrefs(), ...patch };
  try {
    replaceFile(userFile(FILE), JSON.stringify(prefs, null, 2));
  } catch (error) {
    console.error('[desktop-push] writePrefs failed:', (error as Error).message);
  }
  return prefs;
}
