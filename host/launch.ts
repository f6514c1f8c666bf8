/** Copied before the settings file adds to it. */
export const LAUNCH_ENVIRONMENT = { ...process.env };

/**
 * With this argument the application only loads and ends. The installed version tries each update like this, so the
 * argument must never change.
 */
export const TRIAL = '--trial';
export const isTrial = process.argv.includes(TRIAL);

/** `--instead-of=2.1.0`: this version was started because 2.1.0 failed. */
const INSTEAD_OF = '--instead-of=';
export const insteadOf = (version: string) => INSTEAD_OF + version;
export const failedVersion = process.argv
  .find(argument => argument.startsWith(INSTEAD_OF))
  ?.slice(INSTEAD_OF.length);

/**
 * The exit code if the computer lacks something: a browser, disk space, access rights. Any other code except 0 means
 * that this version is faulty. Node.js itself never ends with 75.
 */
export const REQUIREMENT_MISSING = 75;

/** In the version's folder. */
export const PROGRAM = 'host/main.mjs';
