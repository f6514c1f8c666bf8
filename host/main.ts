import { dirname } from 'node:path';
import { isTrial } from './launch.ts';
import { startPreviousIfFailed } from './update/versions.ts';

/* The application is imported last, so that the previous version is started even if this one can't be loaded. */

const isPackaged = process.env.UPDATE_PUBLIC_KEY !== undefined; // only packaging sets it
if (isPackaged && !isTrial)
  process.once('exit', code => startPreviousIfFailed(dirname(import.meta.dirname), code));

// Awaited, so that Node.js ends with an error code if it runs out of work before the window is open.
await (await import('./start.ts')).start();
