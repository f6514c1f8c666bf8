import { globSync } from 'node:fs';
import { sep } from 'node:path';

/** With slashes in the paths on every system. */
export const projectFiles = (pattern: string) => globSync(pattern).map(file => file.replaceAll(sep, '/'));
