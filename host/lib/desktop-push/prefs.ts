import type { Language } from '../../../common/texts.ts';
import { readText, replaceFile } from '../../files.ts';
import { userFile } from '../installation/desktop.ts';
import { parseJson } from '../outside.ts';

/** Stored per computer, for all its users. */
interface DesktopPushPrefs {
  enabled: boolean;
  /** The control service's time at the last poll: the next one asks for later notices. */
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

/** If the file can't be written, the change lasts until the application quits. */
export function writePrefs(patch: Partial<DesktopPushPrefs>) {
  prefs = { ...getDesktopPushPrefs(), ...patch };
  try {
    replaceFile(userFile(FILE), JSON.stringify(prefs, null, 2));
  } catch (error) {
    console.error('[desktop-push] writePrefs failed:', (error as Error).message);
  }
  return prefs;
}
