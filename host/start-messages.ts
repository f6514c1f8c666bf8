import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { now } from '../common/clock.ts';
import { keyOfCode } from '../common/refusal-codes.ts';
import { isTextKey, type Language, type TextKey, translate } from '../common/texts.ts';
import manifest from '../package.json' with { type: 'json' };
import { showMessage } from './desktop/system.ts';
import { COMPUTER_LACKS } from './launch.ts';
import { desktop } from './lib/installation/desktop.ts';
import { versionBefore } from './update/succession.ts';

/**
 * Whoever opens the application by its icon sees no console: without a message, a failure would look as if nothing had
 * happened. Answers the exit code, which says whether the computer or this version is at fault. Where another version
 * opens in place of this one, that one tells.
 */
export async function endFailedStart(error: NodeJS.ErrnoException, { windowless }: { windowless: boolean }) {
  const details = `${now().toISOString()}, version ${manifest.version}\n${error.stack}\n`;
  let cause = error;
  let file = '';
  for (const folder of [desktop?.userData, tmpdir()]) {
    if (!folder) continue;
    file = join(folder, 'start-failure.txt');
    try {
      writeFileSync(file, details);
      break;
    } catch (refusal) {
      cause = refusal as Error; // without its own files nothing works, the browser included
    }
  }
  await desktop?.close(); // the next attempt need not wait until the message is closed
  const key = textOf(cause);
  const isLack = isTextKey(key);
  const reason = (language: Language) => (isLack ? translate(language, key) : cause.message);
  const isTold = !isLack && versionBefore(dirname(process.execPath));
  if (!windowless && !isTold)
    await tell('errors.start_failed', language => ({ reason: reason(language), file }));
  return isLack ? COMPUTER_LACKS : 1;
}

/** What the computer lacks has a text, which says what to do about it. */
function textOf({ code, syscall }: NodeJS.ErrnoException) {
  const isClosed = syscall === 'mkdir' || ['EACCES', 'EPERM', 'EROFS'].includes(code ?? '');
  return isClosed && code !== 'ENOSPC' ? 'errors.folder_closed' : keyOfCode(String(code));
}

/** In both languages: which one the user reads, only the screens know. */
export function tell(key: TextKey, params?: (language: Language) => Record<string, string>) {
  const [arabic = '', english] = (['ar', 'en'] as const).map(language =>
    translate(language, key, params?.(language)),
  );
  // Windows would order the words of an Arabic line as those of an English one.
  return showMessage(manifest.productName, `${arabic.replace(/^/gm, '\u202b')}\n\n${english}`);
}
