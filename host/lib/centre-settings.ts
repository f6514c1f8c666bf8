import { and, eq, sql } from 'drizzle-orm';
import {
  DEFAULT_FORM_KEY,
  DEFAULT_SETTINGS_KEY,
  REDACTED,
  SECRET_SETTING_KEYS,
  type SettingsRecord,
  withoutOuterBlanks,
} from '../../common/centre-settings.ts';
import { now } from '../../common/clock.ts';
import { isRecord } from '../../common/input.ts';
import { type Database, schema } from '../../db/client.ts';

const { centerSettings, formConfigs } = schema;

/**
 * A centre's record with its secrets; empty when it has saved none. Read it for every use: what is saved on any
 * of the centre's computers holds from the next mail or check-in on.
 */
export async function readSettings<Key extends string = typeof DEFAULT_SETTINGS_KEY>(
  db: Database,
  tenantId: string | null,
  key: Key = DEFAULT_SETTINGS_KEY as Key,
) {
  const [row] = tenantId
    ? await db
        .select({ value: centerSettings.value })
        .from(centerSettings)
        .where(and(eq(centerSettings.tenantId, tenantId), eq(centerSettings.key, key)))
    : [];
  return withoutOuterBlanks((row?.value ?? {}) as SettingsRecord<Key>);
}

/** Replaces the record whole. A secret that comes back as the marker stays what is stored in that moment. */
export async function writeSettings(
  db: Database,
  tenantId: string,
  key: string,
  sent: Record<string, unknown>,
) {
  const record = withoutOuterBlanks(sent);
  const marked = SECRET_SETTING_KEYS.filter(name => isRecord(record) && record[name] === REDACTED);
  const value = marked.length
    ? Object.fromEntries(Object.entries(record).filter(([name]) => !marked.includes(name)))
    : record;
  const withStoredSecrets = sql`excluded.value || (
    select coalesce(jsonb_object_agg(name, ${centerSettings.value} -> name), '{}')
    from unnest(${sql.param(marked)}::text[]) as name
    where ${centerSettings.value} ? name)`;

  await db
    .insert(centerSettings)
    .values({ tenantId, key, value })
    .onConflictDoUpdate({
      target: [centerSettings.tenantId, centerSettings.key],
      set: { value: marked.length ? withStoredSecrets : value, updatedAt: now() },
    });
}

export async function readFormConfig(db: Database, tenantId: string | null, key = DEFAULT_FORM_KEY) {
  const [row] = tenantId
    ? await db
        .select({ config: formConfigs.config })
        .from(formConfigs)
        .where(and(eq(formConfigs.tenantId, tenantId), eq(formConfigs.key, key)))
    : [];
  return row?.config ?? null;
}

export async function writeFormConfig(
  db: Database,
  tenantId: string,
  key: string,
  config: Record<string, unknown>,
) {
  await db
    .insert(formConfigs)
    .values({ tenantId, key, config })
    .onConflictDoUpdate({
      target: [formConfigs.tenantId, formConfigs.key],
      set: { config, updatedAt: now() },
    });
}
