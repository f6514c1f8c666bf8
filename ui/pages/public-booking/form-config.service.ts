import { now } from '../../../common/clock.ts';
import { isRecord } from '../../../common/input.ts';
import { api } from '../../shell/data/api.ts';
import { readStoredJson, store } from '../../shell/data/preferences.ts';
import type { BookingFormConfig, StoredFormConfig } from './form-config.ts';

/** The configuration that this computer last loaded or saved. */
const CACHE = 'morvelo_form_config';

/** Throws if the configuration can't be loaded. Needed before saving, since the cached one may be outdated. */
export async function fetchFormConfig(): Promise<StoredFormConfig | null> {
  const stored = await api.formConfig.get();
  if (!isRecord(stored)) return readCachedFormConfig();
  store(CACHE, JSON.stringify(stored));
  return stored;
}

export const loadFormConfig = () => fetchFormConfig().catch(readCachedFormConfig);

/** Writes only `changes`, and fields of `shown` that aren't stored yet. Returns the stored record. */
export async function saveFormConfig(
  shown: BookingFormConfig,
  changes: StoredFormConfig,
): Promise<StoredFormConfig> {
  const stamp = { version: '2.1', updated_at: now().toISOString() };
  try {
    const { config } = await api.formConfig.save({ config: { ...shown }, changes: { ...changes, ...stamp } });
    store(CACHE, JSON.stringify(config));
    return config;
  } catch (error) {
    console.warn('FormConfig: save failed:', (error as Error).message);
    throw error;
  }
}

export const readCachedFormConfig = () => readStoredJson<StoredFormConfig>(CACHE);
