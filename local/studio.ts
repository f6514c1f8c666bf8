import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { Vertical } from '../db/schema/tenancy.ts';
import { takeNotes } from '../tests/support/failures.ts';
import { startGround, type WindowOptions } from '../tests/support/ground.ts';
import { fillCentre } from './sample/centre.ts';
import type { Size } from './sample/context.ts';
import { ALPHA } from './sample/index.ts';

export interface StudioOptions {
  centre?: Size | 'empty';
  wording?: Vertical;
  /** Null: nobody is signed in. */
  user?: string | null;
}

export interface View extends Omit<WindowOptions, 'path'> {
  width?: number;
  height?: number;
}

const QUIET_MS = 500;
const LONGEST_WAIT_MS = 15_000;

/** Starts a separate centre for screenshots, and removes it when `work` is done. */
export async function inStudio(options: StudioOptions, work: (studio: Studio) => Promise<void>) {
  const ground = await startGround({ ownLogins: true });
  try {
    await work(await setUp(ground, options));
  } finally {
    await ground.stop();
  }
}

type Studio = Awaited<ReturnType<typeof setUp>>;

async function setUp(
  ground: Awaited<ReturnType<typeof startGround>>,
  { centre = 'ordinary', wording = 'school', user = 'owner@alpha.test' }: StudioOptions,
) {
  if (centre !== 'empty') {
    await fillCentre(ground.database.db, ALPHA, centre);
    await ground.pointAtStandIns();
  }
  await ground.database.query('update tenants set vertical = $1', [wording]);
  const host = await ground.startHost({ env: { TENANT_ID: ALPHA } });
  // Also needed without a user: the first sign-in gives the installation access to the database.
  await host.signIn(user || 'owner@alpha.test');
  if (!user) await host.api.auth.signOut();
  takeNotes();

  return {
    ground,
    host,
    async open(path: string, { width = 1440, height = 900, ...choices }: View = {}) {
      const page = await ground.openWindow(host, { path, ...choices });
      await page.setViewportSize({ width, height });
      await page.locator('#root *').first().waitFor({ state: 'attached' });
      await untilStill(page);
      return page;
    },
    /** Prints the file's name, after any errors of the host and the page. */
    async shoot(page: Page, file: string) {
      await untilStill(page);
      await mkdir(dirname(file), { recursive: true });
      await page.screenshot({ path: file });
      console.log(takeNotes() + file);
    },
  };
}

/** Waits until nothing is loading and the page no longer changes, but not forever. */
async function untilStill(page: Page) {
  let before = '';
  for (let waited = 0; waited < LONGEST_WAIT_MS; waited += QUIET_MS) {
    const now = await page.content();
    if (now === before && !now.includes('aria-busy="true"')) return;
    before = now;
    await sleep(QUIET_MS);
  }
}
