import { globSync } from 'node:fs';
import { sep } from 'node:path';

/** The project's files that match, named with slashes on every system. */
export const projectFiles = (pattern: string) => globSync(pattern).map(file => file.replaceAll(sep, '/'));
