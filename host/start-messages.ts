import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { now } from '../common/clock.ts';
import { keyOfCode } from '../common/refusal-codes.ts';
import { isTextKey, type Language, type TextKey, translate } from '../common/texts.ts';
import manifest from '../package.json' with { type: 'json' };
import { showMessage } from './desktop/system.ts';
import { REQUIREMENT_MISSING } from './launch.ts';
import { desktop } from './lib/installation/desktop.ts';
import { previousVersion } from './update/versions.ts';

/**
 * Shows why the start failed, because a user who clicks the icon sees no console. If the previous version is started
 * instead, that one shows a message. Returns the exit code.
 */
export async function endFailedStart(error: NodeJS.ErrnoException, { windowless }: { windowless: boolean }) {
  const details = `${now().toISOString()}, version ${manifest.version}\n${error.stack}\n`;
  const file = join(desktop?.userData ?? tmpdir(), 'start-failure.txt');
  let cause = error;
  try {
    writeFileSync(file, details);
  } catch (refusal) {
    cause = refusal as Error; // the likely cause: the browser can't write its files either
  }
  await desktop?.close(); // so that the application can be started again while the message is open
  const key = textKeyOf(cause);
  const isRequirementMissing = isTextKey(key);
  const reason = (language: Language) => (isRequirementMissing ? translate(language, key) : cause.message);
  const isShownByPrevious = !isRequirementMissing && previousVersion(dirname(process.execPath));
  if (!windowless && !isShownByPrevious)
    await showInBothLanguages('errors.start_failed', language => ({ reason: reason(language), file }));
  return isRequirementMissing ? REQUIREMENT_MISSING : 1;
}

/** There is a text with this key only if the computer lacks something, such as a browser. */
function textKeyOf({ code, syscall }: NodeJS.ErrnoException) {
  const isClosed = syscall === 'mkdir' || ['EACCES', 'EPERM', 'EROFS'].includes(code ?? '');
  return isClosed && code !== 'ENOSPC' ? 'errors.folder_closed' : keyOfCode(String(code));
}

/** In both languages, because only the screens know which one the user has chosen. */
export function showInBothLanguages(key: TextKey, params?: (language: Language) => Record<string, string>) {
  const [arabic = '', english] = (['ar', 'en'] as const).map(language =>
    translate(language, key, params?.(language)),
  );
  // Without this mark, Windows puts the words of an Arabic line in order from left to right.
  return showMessage(manifest.productName, `${arabic.replace(/^/gm, '\u202b')}\n\n${english}`);
}
