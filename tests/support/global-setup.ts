import { ensureBrowser } from '../../local/machine/browser.ts';
import { oneAtATime } from '../../local/machine/data.ts';
import { buildScreens } from '../../local/machine/screens.ts';
import { startTemplateServer } from './template.ts';

/** Prepares what `startGround` needs: a browser, the built screens, and a database server. */
export async function prepareGrounds() {
  ensureBrowser();
  const [server] = await Promise.all([startTemplateServer(), oneAtATime(buildScreens)]);
  return server;
}

/** All test files share one database server. */
export default async function setup() {
  const server = await prepareGrounds();
  process.env.TEST_POSTGRES_URL = server.url;
  return server.stop;
}
