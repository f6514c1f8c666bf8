/** The environment of the launch, before the settings file and the application add to it. */
export const LAUNCH_ENVIRONMENT = { ...process.env };

/**
 * Started with this argument, a version only shows that it runs on this computer. The version before it asks for that,
 * so every later one must understand it.
 */
export const TRIAL = '--trial';
