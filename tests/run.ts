/*
 * Runs the type check, the linter and the tests in turn, going on after a failure so that one run
 * names all that failed, and exits with 1 if there was one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** Every check of the project, one after the other. `npm test -- semesters` picks test files. */
const CHECKS = [
  { name: 'types', command: ['tsc', '--noEmit', '-p', '.'] },
  { name: 'lint', command: ['biome', 'check', '--error-on-warnings'] },
  { name: 'tests', command: ['vitest', 'run', ...process.argv.slice(2)] },
];

const failed: string[] = [];
for (const { name, command } of CHECKS) {
  const [program = '', ...args] = command;
  // On Windows, the commands that npm installs are scripts, which need a shell to start.
  const check = spawn(program, args, { stdio: 'inherit', shell: process.platform === 'win32' });
  const [code] = await once(check, 'exit');
  if (code !== 0) failed.push(name);
}
console.log(failed.length ? `\nFailed: ${failed.join(', ')}` : '\nAll checks passed: types, lint, tests');
process.exitCode = failed.length ? 1 : 0;
