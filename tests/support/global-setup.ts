import { ensureBrowser } from '../../local/browser.ts';
import { buildScreens } from '../../local/screens.ts';
import { startTemplateServer } from './template.ts';

/** One database server for the whole run, which the test files find by the setting, and the screens as they are now. */
export default async function setup() {
  ensureBrowser();
  const [server] = await Promise.all([startTemplateServer(), buildScreens()]);
  process.env.TEST_POSTGRES_URL = server.url;
  return server.stop;
}
