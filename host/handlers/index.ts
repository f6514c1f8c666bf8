import { registerAuthHandlers } from './auth.ts';
import { registerSemestersHandlers } from './semesters.ts';
import { registerShellHandlers } from './shell.ts';
import { registerUpdateHandlers } from './updates.ts';

/** Registers every operation of the bridge, domain by domain. Called once, before the window opens. */
export function registerAllHandlers() {
  registerAuthHandlers();
  registerUpdateHandlers();
  registerSemestersHandlers();
  registerShellHandlers();
}
