import { join } from 'node:path';
import { sql } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import { startMail } from './mail.ts';
import type { Manner } from './manners.ts';
import { startMicrosoft, startZoom } from './meetings.ts';
import { startStorage } from './storage.ts';
import { startWhatsApp } from './whatsapp.ts';

export interface Place {
  /** Where a stand-in may keep files. */
  folder: string;
  /** Tells the developer what has arrived. */
  print?(text: string): void;
  /** How mail server and WhatsApp gateway treat some messages. */
  manner?: Manner;
}

interface StandIn {
  /** The host's settings that lead to it. */
  settings: Record<string, string>;
  /** The fields of a centre's settings that do, by the key of their record. */
  records?: Record<string, Record<string, unknown>>;
  stop(): void;
}

/** The outside services, for `npm start` and the tests alike. A further one is a further line here. */
export async function startStandIns(place: Place) {
  const storage = await startStorage(join(place.folder, 'storage'));
  const services = {
    storage: { ...storage, settings: { R2_PUBLIC_URL: storage.url } },
    mail: await startMail(place),
    zoom: await startZoom(place),
    microsoft: await startMicrosoft(place),
    whatsApp: await startWhatsApp(place),
  };
  const all: StandIn[] = Object.values(services);

  return {
    services,
    settings: Object.fromEntries(all.flatMap(({ settings }) => Object.entries(settings))),
    /** Other fields of the records stay; with `keepChosen`, every field that a record has. */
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
