import { useMemo } from 'react';
import {
  type CenterSettings,
  redactSecrets,
  SETTINGS_DEFAULTS,
  type SettingsRecord,
} from '../../../common/centre-settings.ts';
import { isRecord } from '../../../common/input.ts';
import { api } from './api.ts';
import { useOperation } from './operations.ts';
import { readStoredJson, store } from './preferences.ts';

const CACHE = 'morvelo_settings';

/**
 * The centre's settings, completed with defaults. Until `current`, they are the copy that this computer stored last:
 * show it, but don't save it.
 */
export function useCenterSettings() {
  const { data, ...load } = useOperation(loadCenterSettings, [], { silent: true });
  const settings = useMemo(() => overDefaults(data ?? readCache()), [data]);
  return { settings, current: data !== undefined, ...load };
}

/** Ignores values of a wrong type, such as '' for a number: other programs and earlier versions have stored them. */
function overDefaults(record: SettingsRecord): CenterSettings {
  const read = Object.entries(record).map(([name, value]) => [name, readValue(name, value)] as const);
  const sound = read.filter(([name, value]) => canHold(name, value));
  return { ...SETTINGS_DEFAULTS, ...Object.fromEntries(sound) };
}

const usualOf = (name: string): unknown => ({ ...SETTINGS_DEFAULTS })[name];
const isNumber = (usual: unknown) => usual === null || typeof usual === 'number';

/** Numbers may be stored as texts. */
function readValue(name: string, value: unknown) {
  const isWritten = isNumber(usualOf(name)) && typeof value === 'string' && value.trim() !== '';
  return isWritten && Number.isFinite(Number(value)) ? Number(value) : value;
}

function canHold(name: string, value: unknown) {
  const usual = usualOf(name);
  if (usual === undefined) return true;
  if (usual === null) return value === null || typeof value === 'number';
  return typeof value === typeof usual && !(/^phoneM/.test(name) && Number(value) < 1);
}

async function loadCenterSettings(): Promise<SettingsRecord> {
  const record = await api.settings.get();
  if (!isRecord(record)) return readCache();
  writeCache(record);
  return record;
}

export async function saveCenterSettings(changes: Partial<CenterSettings>): Promise<SettingsRecord> {
  const { value } = await api.settings.save({ value: SETTINGS_DEFAULTS, changes });
  writeCache(value);
  return value;
}

/** Without secrets, since everybody who uses this computer can read the cache. */
const writeCache = (record: SettingsRecord) => store(CACHE, JSON.stringify(redactSecrets(record)));

function readCache(): SettingsRecord {
  const record = readStoredJson(CACHE);
  return isRecord(record) ? record : {};
}
