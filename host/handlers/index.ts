import { registerAuthHandlers } from './auth.ts';
import { registerShellHandlers } from './shell.ts';

/** Registers every operation of the bridge, domain by domain. Called once, before the window opens. */
export function registerAllHandlers() {
  registerAuthHandlers();
  registerShellHandlers();
}
