import { spawnSync } from 'node:child_process';

/** Installs the package if the program is missing. Returns whether the program is there. */
export function ensureProgram(program: string, packageName: string) {
  const isThere = () => !spawnSync(program, ['--help']).error;
  if (!isThere()) installPackage(packageName);
  return isThere();
}

/** A new system installs packages by itself and locks apt. Only `install` can wait for that, `update` can't. */
const INSTALL = `
  while apt-get update 2>&1 | grep -q 'Could not get lock'; do sleep 1; done
  apt-get install -qq -y -o DPkg::Lock::Timeout=600 "$0"`;

/** Does nothing without root rights or apt. */
export function installPackage(name: string) {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).error) return;
  console.log(`Installing ${name} …`);
  spawnSync('sh', ['-c', INSTALL, name], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, LC_ALL: 'C', DEBIAN_FRONTEND: 'noninteractive' },
  });
}
