import { afterAll, afterEach, onTestFinished } from 'vitest';
import { controlsOf } from './controls.ts';
import { type GroundOptions, startGround, storedChoices, type WindowOptions } from './ground.ts';

export { ALPHA, BETA } from '../../local/sample/index.ts';

interface CentreOptions extends GroundOptions {
  /** The email address of the signed-in user; null: nobody is signed in. */
  user?: string | null;
  /** The time at the beginning; it goes on from there. */
  clock?: string;
}

/** A test file's set-up, at its top: `const { host, make } = await startCentre();`. The centre begins empty. */
export async function startCentre({ user = 'owner@alpha.test', clock, ...options }: CentreOptions = {}) {
  const ground = await startGround({ ownLogins: true, ...options });
  afterAll(() => ground.stop());
  // Undoes what a test did to the outside services, even if it failed. Rows and clock aren't reset.
  afterEach(() => {
    ground.database.resume();
    ground.database.delay(0);
    ground.mail.refuse(null);
    ground.whatsApp.answer(null);
    for (const service of [ground.mail, ground.whatsApp]) {
      service.behave(null);
      service.limit();
    }
    ground.zoom.answer(null);
    ground.microsoft.answer(null);
  });

  /** Another computer. Its database login sees every centre, so that only the operations can keep them apart. */
  async function hostOf(email: string) {
    const other = await ground.startHost({ env: { DATABASE_URL: ground.database.url } });
    await other.signIn(email);
    return other;
  }

  const { query } = ground.database;

  /** Until the end of the test. */
  async function becomeUniversity() {
    onTestFinished(async () => void (await query("update tenants set vertical = 'school'")));
    await query("update tenants set vertical = 'academic'");
  }

  if (clock) await ground.setClock(clock);
  const host = await ground.startHost();
  if (user) await host.signIn(user);
  return { ground, host, api: host.api, make: ground.make, query, hostOf, becomeUniversity };
}

/** The same with a page: `const { page, open } = await startScreens();`. All tests of a file share the page. */
export async function startScreens(options?: CentreOptions) {
  const centre = await startCentre(options);
  const page = await centre.ground.openWindow(centre.host);

  /** Loads the page again, so that nothing is left of the last test. */
  async function open(path: string, choices: Pick<WindowOptions, 'language' | 'theme'> = {}) {
    // A file of the same origin without scripts, because the last page could still write to the storage.
    await page.goto(`${centre.host.origin}/theme.js`);
    await page.evaluate(stored => {
      localStorage.clear();
      sessionStorage.clear();
      Object.assign(localStorage, stored);
    }, storedChoices(choices));
    await page.goto(`${centre.host.pageUrl}#${path}`);
  }

  return { ...centre, ...controlsOf(page), page, open };
}
