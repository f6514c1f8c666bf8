import { ensureDbCredential } from './lib/control/credential.ts';
import {
  arePermissionsCurrent,
  migratePermissionsCatalog,
  reconcileStandingGrants,
  seedPermissionsIfEmpty,
  seedTenantRoleDefaultsIfEmpty,
} from './lib/identity/permission-seed.ts';
import { restoreSessionFromDisk } from './lib/identity/session-restore.ts';
import { resolveActiveTenant } from './lib/identity/tenant.ts';
import { bindUpdateBroadcastTarget, startBackgroundChecks } from './lib/installation/updater.ts';
import { withPatience } from './lib/patience.ts';
import type { Server } from './server.ts';

const BOOT_TIMEOUT_MS = 20_000;

/** Restoring the session doesn't wait for the database, which may be out of reach. */
async function boot() {
  const restored = restoreSessionFromDisk();
  await ensureDbCredential();
  await resolveActiveTenant();
  await Promise.all([withPatience(seedPermissions()), restored]);
}

async function seedPermissions() {
  try {
    if (await arePermissionsCurrent()) return;
    await seedPermissionsIfEmpty();
    await migratePermissionsCatalog();
    await seedTenantRoleDefaultsIfEmpty();
    await reconcileStandingGrants();
  } catch (error) {
    console.error('[seed] permissions auto-seed failed:', (error as Error).message);
  }
}

/** Never rejects, so that the window opens anyway. After the timeout the boot step goes on in the background. */
export async function bootWithinTimeout() {
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise((_, reject) => {
    timer = setTimeout(() => reject(new Error('boot step timeout')), BOOT_TIMEOUT_MS);
  });
  await Promise.race([boot(), timeout]).catch(error => {
    console.error(
      '[boot] boot step failed or timed out — opening the window anyway:',
      error?.message ?? error,
    );
  });
  clearTimeout(timer);
}

export function startBackgroundWork(server: Server) {
  bindUpdateBroadcastTarget(state => server.push('updates.onStatus', state));
  startBackgroundChecks();
}
