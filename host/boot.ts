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

/** Prepares what the first operations need. Who was signed in is so again even while the database is away. */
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

/** Waits for the boot step, but never keeps the window from opening. What comes late takes effect when it comes. */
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

/** Work that goes on beside the window; none of it fails towards start-up. */
export function startBackgroundWork(server: Server) {
  bindUpdateBroadcastTarget(state => server.push('updates.onStatus', state));
  startBackgroundChecks();
}
