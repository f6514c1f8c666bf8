import { dirname } from 'node:path';
import { isTrial } from './launch.ts';
import { yieldIfFailed } from './update/succession.ts';

/*
 * These lines load nothing of the application itself, so that the version before opens also when that fails to load.
 */

const isPackaged = process.env.UPDATE_PUBLIC_KEY !== undefined; // only packaging sets it
if (isPackaged && !isTrial) process.once('exit', code => yieldIfFailed(dirname(import.meta.dirname), code));

// Awaited: should nothing be left to do before the window is open, Node.js ends with a code of its own.
await (await import('./start.ts')).start();
