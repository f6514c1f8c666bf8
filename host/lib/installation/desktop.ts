import type { Desktop } from '../../desktop/index.ts';

/** The desktop shell that this process runs in; start-up puts it here before anything else. */
export let desktop: Desktop;

export function setDesktop(shell: Desktop) {
  desktop = shell;
}
