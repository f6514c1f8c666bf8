import { ensureBrowser } from '../../local/machine/browser.ts';
import { oneAtATime } from '../../local/machine/data.ts';
import { buildScreens } from '../../local/machine/screens.ts';
import { startTemplateServer } from './template.ts';

/** What grounds stand on: a browser, the screens as they are now, and a database server. */
export async function prepareGrounds() {
  ensureBrowser();
  const [server] = await Promise.all([startTemplateServer(), oneAtATime(buildScreens)]);
  return server;
}

/** All test files of a run share one server, which they find by the setting. */
export default async function setup() {
  const server = await prepareGrounds();
  process.env.TEST_POSTGRES_URL = server.url;
  return server.stop;
}
