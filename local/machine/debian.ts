import { spawnSync } from 'node:child_process';

/** Whether the machine has a program, once the package that brings it was installed if need be. */
export function ensureProgram(program: string, packageName: string) {
  const isThere = () => !spawnSync(program, ['--help']).error;
  if (!isThere()) installPackage(packageName);
  return isThere();
}

/** Installs a package of Debian's where we may: as root, on a system that has apt. */
export function installPackage(name: string) {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).error) return;
  console.log(`Installing ${name} …`);
  spawnSync('sh', ['-c', 'apt-get update -qq && apt-get install -qq -y "$0"', name], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
}
