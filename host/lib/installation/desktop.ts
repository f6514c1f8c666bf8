import { join } from 'node:path';
import type { Desktop } from '../../desktop/index.ts';

/** Set before anything else when the application starts. */
export let desktop: Desktop;

export function setDesktop(shell: Desktop) {
  desktop = shell;
}

/** The path of a file in the application's folder for this user of the computer. */
export const userFile = (name: string) => join(desktop.userData, name);
