import { dirname } from 'node:path';
import { isSuccessor, isTrial } from './launch.ts';
import { openNewest } from './update/succession.ts';

/*
 * Every version begins with these lines. They load nothing of the application itself: when that fails, they open the
 * version before it, and an installation's launcher, which no update replaces, knows no other way there.
 */

const open = async (isLast: boolean) => (await import('./start.ts')).start(isLast);

const isPackaged = process.env.UPDATE_PUBLIC_KEY !== undefined; // only packaging sets it
if (isPackaged && !isSuccessor && !isTrial) void openNewest(dirname(import.meta.dirname), open);
else void open(!isSuccessor);
