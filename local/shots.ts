/*
 * Takes screenshots of the application's pages from the command line, one for each combination of
 * path, language, theme and width. It starts a test ground and a signed-in host once, then opens a
 * new window for every picture and waits until the page is still. The ground is stopped even if a
 * picture fails.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import type { Page } from 'playwright-core';
import { takeNotes } from '../tests/support/failures.ts';
import { startGround, type WindowOptions } from '../tests/support/ground.ts';
import { DATA } from './machine/data.ts';
import { fillCentre } from './sample/centre.ts';
import type { Size } from './sample/context.ts';
import { ALPHA } from './sample/index.ts';

const USAGE = `npm run shots -- /semesters /groups [--language ar,en] [--theme dark,light] [--width 1440,720]
  [--height 900] [--wording academic] [--centre empty|large] [--user staff@alpha.test|nobody] [--out folder]`;

const text = (fallback: string) => ({ type: 'string' as const, default: fallback });
const { values, positionals: paths } = parseArgs({
  allowPositionals: true,
  options: {
    language: text('ar'),
    theme: text('dark'),
    width: text('1440'),
    height: text('900'),
    wording: text('school'),
    centre: text('ordinary'),
    user: text('owner@alpha.test'),
    out: text(join(DATA, 'shots')),
    help: { type: 'boolean' },
  },
});
// Asking for help is a success; giving no path is a mistake, so the exit code is 1.
if (values.help || paths.length === 0) {
  console.log(USAGE);
  process.exit(values.help ? 0 : 1);
}

/**
 * The time between two looks at the page, which must be equal for it to count as still.
 */
const QUIET_MS = 500;
const LONGEST_WAIT_MS = 15_000;

const { centre, wording, user, out } = values;
const languages = values.language.split(',') as WindowOptions['language'][];
const themes = values.theme.split(',') as WindowOptions['theme'][];
const widths = values.width.split(',').map(Number);
/**
 * Two languages, two themes and two widths give 8 views, and so 8 pictures for each path.
 */
const views = languages.flatMap(language =>
  themes.flatMap(theme => widths.map(width => ({ language, theme, width }))),
);

const ground = await startGround({ ownLogins: true });
try {
  const host = await startHost();
  await mkdir(out, { recursive: true });
  for (const path of paths) {
    // `/semesters/12` becomes `semesters-12`; `/` contains no word and becomes `home`.
    const route = path.match(/\w+/g)?.join('-') ?? 'home';
    for (const { language, theme, width } of views) {
      const page = await ground.openWindow(host, { path, language, theme });
      await page.setViewportSize({ width, height: Number(values.height) });
      // Without this, a page that is still blank could pass as one that no longer changes.
      await page.locator('#root *').first().waitFor({ state: 'attached' });
      await untilStill(page);
      // With the defaults, `/groups` gives `groups-ordinary-school-ar-dark-1440.png`. A later run
      // with the same options overwrites it.
      const file = join(out, `${[route, centre, wording, language, theme, width].join('-')}.png`);
      await page.screenshot({ path: file });
      console.log(takeNotes() + file); // after any errors of the host and the page
      await page.context().close();
    }
  }
} finally {
  await ground.stop();
}
process.exit(); // closes the browser

async function startHost() {
  if (centre !== 'empty') {
    await fillCentre(ground.database.db, ALPHA, centre as Size);
    await ground.pointAtStandIns();
  }
  // Done before the host starts, so that it finds the chosen wording from the beginning.
  await ground.database.query('update tenants set vertical = $1', [wording]);
  const host = await ground.startHost({ env: { TENANT_ID: ALPHA } });
  // Also needed without a user: the first sign-in gives the installation access to the database.
  await host.signIn(user === 'nobody' ? 'owner@alpha.test' : user);
  if (user === 'nobody') await host.api.auth.signOut();
  // Drops the notes from the start and the sign-in, so they aren't printed with the first picture.
  takeNotes();
  return host;
}

/** Waits until nothing is loading and the page no longer changes, but not forever. */
async function untilStill(page: Page) {
  // The first look can't match this, so at least one pause takes place.
  let before = '';
  for (let waited = 0; waited < LONGEST_WAIT_MS; waited += QUIET_MS) {
    const now = await page.content();
    // A loading placeholder may stay unchanged for a while, so equal content alone isn't enough.
    // When the time is up, the function returns without an error and the picture is taken anyway.
    if (now === before && !now.includes('aria-busy="true"')) return;
    before = now;
    await sleep(QUIET_MS);
  }
}
