import { join } from 'node:path';
import type { Desktop } from '../../desktop/index.ts';

/** The desktop shell that this process runs in; start-up puts it here before anything else. */
export let desktop: Desktop;

export function setDesktop(shell: Desktop) {
  desktop = shell;
}

/** The path of one of the application's own files for this user of the computer. */
export const userFile = (name: string) => join(desktop.userData, name);
