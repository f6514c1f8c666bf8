import type { Server } from './server.ts';

const BOOT_TIMEOUT_MS = 20_000;

/** Prepares what the first operations need: database credential, bound tenant, permissions, saved session. */
async function boot() {}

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
export function startBackgroundWork(_server: Server) {}

export function stopBackgroundWork() {}
