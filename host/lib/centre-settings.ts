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

/** With the secrets. Read it anew for each use, since the centre's other computers can change the settings. */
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
 * Without `changes`, `sent` replaces the whole record. With them, only they are written, and `sent` fills in fields
 * that the record lacks: what others save at the same time stays. Returns the stored record.
 */
export async function writeSettings(
  db: Database,
  tenantId: string,
  key: string,
  sent: Stored,
  changes?: Stored,
): Promise<Stored> {
  const { record, marked } = withoutMarkers(sent);
  // A secret that is sent as `REDACTED` keeps its stored value.
  const storedSecrets = sql`(
    select coalesce(jsonb_object_agg(name, ${centerSettings.value} -> name), '{}')
    from unnest(${sql.param(marked)}::text[]) as name
    where ${centerSettings.value} ? name)`;
  const whole = {
    inserted: record,
    updated: marked.length ? sql`excluded.value || ${storedSecrets}` : record,
  };
  const { inserted, updated } =
    changes === undefined
      ? whole
      : mergedValues(centerSettings.value, record, withoutMarkers(changes).record);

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

/** Applies `changes` to the stored record, and fills in from `usual` the fields that it lacks. */
function mergedValues(column: PgColumn, usual: Stored, changes: Stored) {
  if (!isRecord(usual) || !isRecord(changes)) throw invalidValue('A record was expected');
  const [below, above] = [usual, changes].map(record => sql`${JSON.stringify(record)}::jsonb`) as [SQL, SQL];
  return { inserted: over(below, above), updated: over(over(below, sql`${column}`), above) };
}

/** `above` wins. If a field is a record in both, such as a group of switches, the two are merged. */
const over = (below: SQL, above: SQL) => sql`(
  select coalesce(jsonb_object_agg(key, case
    when jsonb_typeof(below.value) = 'object' and jsonb_typeof(above.value) = 'object'
      then below.value || above.value
    else coalesce(above.value, below.value) end), '{}')
  from ${fieldsOf(below)} below full join ${fieldsOf(above)} above using (key))`;

/** Other programs may have stored something else than a record, for which `jsonb_each` would fail. */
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

/** `changes` work as in `writeSettings`. */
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
      : mergedValues(formConfigs.config, config, changes);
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
