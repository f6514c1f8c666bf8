import { join } from 'node:path';
import { sql } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import type { Fault } from './faults.ts';
import { startMail } from './mail.ts';
import { startMicrosoft, startZoom } from './meetings.ts';
import { startStorage } from './storage.ts';
import { startWhatsApp } from './whatsapp.ts';

export interface StandInOptions {
  folder: string;
  /** Called for every message that arrives. */
  print?(text: string): void;
  /** Makes the mail server and the WhatsApp gateway fail for some messages. */
  fault?: Fault;
}

interface StandIn {
  /** The host's settings with its address. */
  settings: Record<string, string>;
  /** The same for a centre's settings, by the key of their record. */
  records?: Record<string, Record<string, unknown>>;
  stop(): void;
}

/** Replaces the outside services, for `npm start` and for tests. */
export async function startStandIns(options: StandInOptions) {
  const storage = await startStorage(join(options.folder, 'storage'));
  const services = {
    storage: { ...storage, settings: { R2_PUBLIC_URL: storage.url } },
    mail: await startMail(options),
    zoom: await startZoom(options),
    microsoft: await startMicrosoft(options),
    whatsApp: await startWhatsApp(options),
  };
  const all: StandIn[] = Object.values(services);

  return {
    services,
    settings: Object.fromEntries(all.flatMap(({ settings }) => Object.entries(settings))),
    /** Writes the addresses to the centre's settings. With `keepChosen`, only to fields that aren't set yet. */
    async pointCentre(db: Database, tenantId: string, { keepChosen = false } = {}) {
      const table = schema.centerSettings;
      const merged = keepChosen
        ? sql`excluded.value || ${table.value}`
        : sql`${table.value} || excluded.value`;
      for (const [key, value] of all.flatMap(({ records = {} }) => Object.entries(records))) {
        await db
          .insert(table)
          .values({ tenantId, key, value })
          .onConflictDoUpdate({ target: [table.tenantId, table.key], set: { value: merged } });
      }
    },
    stop() {
      for (const standIn of all) standIn.stop();
    },
  };
}
