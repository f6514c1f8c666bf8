import { startTemplateServer } from './template.ts';

/** One database server for the whole run; the test files find it by this setting. */
export default async function setup() {
  const server = await startTemplateServer();
  process.env.TEST_POSTGRES_URL = server.url;
  return server.stop;
}
