import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Client } from 'pg';
import { openPool } from '../../db/connection.ts';
import { createSchema } from '../../db/create.ts';
import { Handle } from '../../db/handle.ts';
import { createRoles } from '../../db/roles.ts';
import { startPostgres } from '../../local/machine/postgres.ts';
import { createCentres } from '../../local/sample/index.ts';

const TEMPLATE = 'template_ground';

/** The server has a template with tables and centres, because copying that is faster than creating the tables. */
export async function startTemplateServer() {
  const dataDir = await mkdtemp(join(tmpdir(), 'morvelo-postgres-'));
  const server = await startPostgres({ dataDir, disposable: true });
  await query(server.url, `create database ${TEMPLATE}`);
  const template = withDatabase(server.url, TEMPLATE);
  await createSchema(template);
  await createRoles(template);
  const pool = openPool(template);
  await createCentres(new Handle(pool));
  await pool.end();

  return {
    url: server.url,
    async stop() {
      await server.stop();
      await rm(dataDir, { recursive: true, force: true });
    },
  };
}

export async function copyTemplate(serverUrl: string) {
  const name = `ground_${randomUUID().replaceAll('-', '')}`;
  await query(serverUrl, `create database ${name} template ${TEMPLATE} strategy file_copy`);
  return {
    url: withDatabase(serverUrl, name),
    drop: () => query(serverUrl, `drop database ${name} with (force)`),
  };
}

function withDatabase(serverUrl: string, name: string) {
  const url = new URL(serverUrl);
  url.pathname = name;
  return url.href;
}

async function query(url: string, sql: string) {
  const client = new Client(url);
  await client.connect();
  await client.query(sql).finally(() => client.end());
}
