/** The environment of the launch, before the settings file and the application add to it. */
export const LAUNCH_ENVIRONMENT = { ...process.env };

/**
 * Started with this argument, a version only shows that it runs on this computer. The version before it asks for that,
 * so every later one must understand it.
 */
export const TRIAL = '--trial';
export const isTrial = process.argv.includes(TRIAL);

/** Started with this argument by another version, one opens in its place, and leaves it to that one if it fails. */
export const SUCCESSION = '--succeed';
export const isSuccessor = process.argv.includes(SUCCESSION);

/** What a successor ends with when another copy runs already: that says nothing about it. No code of Node.js's own. */
export const ANOTHER_RUNS = 75;

/** The program of a version, seen from its folder. */
export const PROGRAM = 'host/main.mjs';
