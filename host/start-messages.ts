import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { now } from '../common/clock.ts';
import { keyOfCode } from '../common/refusal-codes.ts';
import { isTextKey, type Language, type TextKey, translate } from '../common/texts.ts';
import manifest from '../package.json' with { type: 'json' };
import { showMessage } from './desktop/system.ts';
import { desktop } from './lib/installation/desktop.ts';

/**
 * Who opens the application by its icon sees no console: a failure would look as if nothing had happened. Only the
 * last one that can open says so: in place of the others another version opens.
 */
export async function tellFailedStart(error: NodeJS.ErrnoException, isLast: boolean) {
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
  if (!isLast) return;
  const key = textOf(cause);
  const reason = (language: Language) => (isTextKey(key) ? translate(language, key) : cause.message);
  await tell('errors.start_failed', language => ({ reason: reason(language), file }));
}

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
