import { now } from '../../../common/clock.ts';
import { isRecord } from '../../../common/input.ts';
import { api } from '../../shell/data/api.ts';
import { readStoredJson, store } from '../../shell/data/preferences.ts';
import type { BookingFormConfig, StoredFormConfig } from './form-config.ts';

/** What the store last gave this computer or took from it. */
const CACHE = 'morvelo_form_config';

/** Fails when the store can't be asked. Whoever means to save needs this one. */
export async function fetchFormConfig(): Promise<StoredFormConfig | null> {
  const stored = await api.formConfig.get();
  if (!isRecord(stored)) return readCachedFormConfig();
  store(CACHE, JSON.stringify(stored));
  return stored;
}

export const loadFormConfig = () => fetchFormConfig().catch(readCachedFormConfig);

/** What colleagues have changed stays, and what is stored lacks nothing that was `shown`. Answers what is stored. */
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
