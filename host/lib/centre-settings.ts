import { and, eq, type SQL, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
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
import { invalidValue } from './input.ts';

const { centerSettings, formConfigs } = schema;

export type Stored = Record<string, unknown>;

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

/**
 * Without `changes`, `sent` replaces the record whole. With them it only fills in what the record lacks, and what
 * others have changed in the same moment stays. Answers what is stored.
 */
export async function writeSettings(
  db: Database,
  tenantId: string,
  key: string,
  sent: Stored,
  changes?: Stored,
): Promise<Stored> {
  const { record, marked } = withoutMarkers(sent);
  // A secret that comes back as the marker stays what is stored in that moment.
  const storedSecrets = sql`(
    select coalesce(jsonb_object_agg(name, ${centerSettings.value} -> name), '{}')
    from unnest(${sql.param(marked)}::text[]) as name
    where ${centerSettings.value} ? name)`;
  const whole = {
    inserted: record,
    updated: marked.length ? sql`excluded.value || ${storedSecrets}` : record,
  };
  const { inserted, updated } =
    changes === undefined ? whole : changing(centerSettings.value, record, withoutMarkers(changes).record);

  const [row] = await db
    .insert(centerSettings)
    .values({ tenantId, key, value: inserted })
    .onConflictDoUpdate({
      target: [centerSettings.tenantId, centerSettings.key],
      set: { value: updated, updatedAt: now() },
    })
    .returning({ value: centerSettings.value });
  return row?.value ?? {};
}

function withoutMarkers(sent: Stored) {
  const record = withoutOuterBlanks(sent);
  const marked = SECRET_SETTING_KEYS.filter(name => isRecord(record) && record[name] === REDACTED);
  const unmarked = () => Object.entries(record).filter(([name]) => !marked.includes(name));
  return { record: marked.length ? Object.fromEntries(unmarked()) : record, marked };
}

/** The values of a column whose stored record takes these changes, and lacks nothing of `usual` then. */
function changing(column: PgColumn, usual: Stored, changes: Stored) {
  if (!isRecord(usual) || !isRecord(changes)) throw invalidValue('A record was expected');
  const [below, above] = [usual, changes].map(record => sql`${JSON.stringify(record)}::jsonb`) as [SQL, SQL];
  return { inserted: over(below, above), updated: over(over(below, sql`${column}`), above) };
}

/** Of records that both have, such as a group of switches, it takes each field by itself. */
const over = (below: SQL, above: SQL) => sql`(
  select coalesce(jsonb_object_agg(key, case
    when jsonb_typeof(below.value) = 'object' and jsonb_typeof(above.value) = 'object'
      then below.value || above.value
    else coalesce(above.value, below.value) end), '{}')
  from ${fieldsOf(below)} below full join ${fieldsOf(above)} above using (key))`;

/** Of what is no record: none. */
const fieldsOf = (record: SQL) =>
  sql`jsonb_each(case jsonb_typeof(${record}) when 'object' then ${record} else '{}' end)`;

export async function readFormConfig(db: Database, tenantId: string | null, key = DEFAULT_FORM_KEY) {
  const [row] = tenantId
    ? await db
        .select({ config: formConfigs.config })
        .from(formConfigs)
        .where(and(eq(formConfigs.tenantId, tenantId), eq(formConfigs.key, key)))
    : [];
  return row?.config ?? null;
}

/** As `writeSettings` does. */
export async function writeFormConfig(
  db: Database,
  tenantId: string,
  key: string,
  config: Stored,
  changes?: Stored,
): Promise<Stored> {
  const { inserted, updated } =
    changes === undefined
      ? { inserted: config, updated: config }
      : changing(formConfigs.config, config, changes);
  const [row] = await db
    .insert(formConfigs)
    .values({ tenantId, key, config: inserted })
    .onConflictDoUpdate({
      target: [formConfigs.tenantId, formConfigs.key],
      set: { config: updated, updatedAt: now() },
    })
    .returning({ config: formConfigs.config });
  return row?.config ?? {};
}
