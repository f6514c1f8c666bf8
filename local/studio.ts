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
  /** Who is signed in; null: nobody. */
  user?: string | null;
}

export interface View extends Omit<WindowOptions, 'path'> {
  width?: number;
  height?: number;
}

const QUIET_MS = 500;
const LONGEST_WAIT_MS = 15_000;

/** A centre to take pictures of, with a database, ports and folders of its own that end with the work. */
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
  await host.signIn(user || 'owner@alpha.test'); // by which this installation gets to the database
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
    /** Prints the file's name, after whatever the host and the page have complained of. */
    async shoot(page: Page, file: string) {
      await untilStill(page);
      await mkdir(dirname(file), { recursive: true });
      await page.screenshot({ path: file });
      console.log(takeNotes() + file);
    },
  };
}

/** Until nothing is loading and the page has stopped changing, or has shown that it never will. */
async function untilStill(page: Page) {
  let before = '';
  for (let waited = 0; waited < LONGEST_WAIT_MS; waited += QUIET_MS) {
    const now = await page.content();
    if (now === before && !now.includes('aria-busy="true"')) return;
    before = now;
    await sleep(QUIET_MS);
  }
}
