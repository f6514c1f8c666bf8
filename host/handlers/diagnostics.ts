import { readFile, stat } from 'node:fs/promises';
import { now } from '../../common/clock.ts';
import { getCurrentSession } from '../lib/identity/session.ts';
import { getActiveTenantId, getActiveTenantName } from '../lib/identity/tenant.ts';
import { desktop, userFile } from '../lib/installation/desktop.ts';
import { decryptString } from '../lib/installation/secure-store.ts';
import { register } from '../lib/registry.ts';

/** The encrypted files of this installation, and what creates them. */
const FILES = {
  'session.bin': 'sign-in',
  'dbcred.bin': 'sign-in',
  'integkey.bin': 'first Zoom/Teams use',
};

interface FileState {
  exists: boolean;
  size?: number;
  mtime?: string;
  /** Null if the system's encryption isn't available. */
  decryptable?: boolean | null;
  error?: string;
  expectedAfter: string;
}

export const diagnosticsOperations = {
  /** For support, if users can't sign in or are signed out. */
  async snapshot() {
    const available = await desktop.encryption.isAvailable();
    const files: Record<string, FileState> = {};
    for (const [name, expectedAfter] of Object.entries(FILES))
      files[name] = { ...(await inspect(userFile(name), available)), expectedAfter };
    const user = getCurrentSession()?.user;
    return {
      appVersion: desktop.version,
      userDataPath: desktop.userData,
      osEncryption: { available, backend: await desktop.encryption.backend() },
      tenant: { activeId: getActiveTenantId(), activeName: getActiveTenantName() },
      session: {
        signedIn: Boolean(user),
        userEmail: user?.email ?? null,
        userTenantId: user?.tenantId ?? null,
      },
      files,
      capturedAt: now().toISOString(),
    };
  },
};

export function registerDiagnosticsHandlers() {
  register('diagnostics', diagnosticsOperations, ['snapshot']);
}

async function inspect(path: string, encryptionAvailable: boolean) {
  try {
    const { size, mtime } = await stat(path);
    const bytes = await readFile(path);
    // Without the path, since `decryptString` would rewrite the file if the system's key has changed.
    const decrypts = () =>
      decryptString(bytes).then(
        () => true,
        () => false,
      );
    return {
      exists: true,
      size,
      mtime: mtime.toISOString(),
      decryptable: encryptionAvailable ? await decrypts() : null,
    };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    return code === 'ENOENT' ? { exists: false } : { exists: true, error: message || 'read failed' };
  }
}
