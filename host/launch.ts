/** The environment of the launch, before the settings file and the application add to it. */
export const LAUNCH_ENVIRONMENT = { ...process.env };

/**
 * Started with this argument, a version only shows that it runs on this computer. The version before it asks for that,
 * so every later one must understand it.
 */
export const TRIAL = '--trial';
export const isTrial = process.argv.includes(TRIAL);

/** Followed by the number of the version that has failed, in whose place this one was started. */
const INSTEAD_OF = '--instead-of=';
export const insteadOf = (version: string) => INSTEAD_OF + version;
export const failedVersion = process.argv
  .find(argument => argument.startsWith(INSTEAD_OF))
  ?.slice(INSTEAD_OF.length);

/**
 * The exit code of a start that failed for something that the computer lacks: a browser, disk space, rights. Every
 * other code but 0 says that the version failed. Node.js has no such code of its own.
 */
export const COMPUTER_LACKS = 75;

/** The program of a version, seen from its folder. */
export const PROGRAM = 'host/main.mjs';
