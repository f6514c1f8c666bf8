import { desktop } from '../lib/installation/desktop.ts';
import {
  checkForUpdates,
  downloadUpdate,
  getUpdateState,
  installUpdateAndRestart,
} from '../lib/installation/updater.ts';
import { register } from '../lib/registry.ts';

export const updateOperations = {
  getStatus: getUpdateState,
  check({ download }: { download?: boolean }) {
    return checkForUpdates({ forceDownload: download !== false });
  },
  download: downloadUpdate,
  install() {
    installUpdateAndRestart();
    return { ok: true };
  },
  appVersion: () => ({ version: desktop.version }),
};

export function registerUpdateHandlers() {
  register('updates', updateOperations, ['getStatus', 'check', 'download', 'install', 'appVersion']);
}
