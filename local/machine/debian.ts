import { spawnSync } from 'node:child_process';

/** Whether the machine has a program, once the package that brings it was installed if need be. */
export function ensureProgram(program: string, packageName: string) {
  const isThere = () => !spawnSync(program, ['--help']).error;
  if (!isThere()) installPackage(packageName);
  return isThere();
}

/** A new system's own installations hold apt's locks in its first minutes, and only `install` can wait for them. */
const INSTALL = `
  while apt-get update 2>&1 | grep -q 'Could not get lock'; do sleep 1; done
  apt-get install -qq -y -o DPkg::Lock::Timeout=600 "$0"`;

/** Installs a package of Debian's where we may: as root, on a system that has apt. */
export function installPackage(name: string) {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).error) return;
  console.log(`Installing ${name} …`);
  spawnSync('sh', ['-c', INSTALL, name], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, LC_ALL: 'C', DEBIAN_FRONTEND: 'noninteractive' },
  });
}
