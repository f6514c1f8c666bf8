import { addressSetting } from '../../settings.ts';
import { exchange } from '../outside.ts';
import { refused } from '../reasons.ts';
import { postForTenant } from './client.ts';

/*
 * Images are stored in public object storage, under `tenants/<id>/`. Only the control service has write access: it
 * signs a URL for each upload, and deletes on request.
 */

const REQUEST = { timeoutMs: 15_000 };

/** At least a minute; for a large photo, enough for a connection with 20 kB/s. Timeouts can't have fractions. */
export const uploadTimeoutMs = (bytes: number) => Math.max(60_000, Math.ceil(bytes / 20));

/** Images can only be stored if the setting is given: its default is for showing them. */
export function getPublicBaseUrl() {
  if (!process.env.R2_PUBLIC_URL?.trim())
    throw refused('upload_failed', 'R2_PUBLIC_URL not configured in .env');
  return addressSetting('R2_PUBLIC_URL');
}

export function buildPublicUrl(key: string) {
  return key && `${getPublicBaseUrl()}/${key.replace(/^\//, '')}`;
}

export function tenantIdFromKey(key: string) {
  const [, tenantId] = /^tenants\/([^/]+)\//.exec(key) ?? [];
  // In a path or a URL, `..` would lead out of the tenant's folder.
  const climbs = key.split(/[/\\]/).some(step => /^(\.|%2e){2}$/i.test(step));
  if (!tenantId || climbs) throw new Error(`Storage key must be tenant-scoped (tenants/<id>/...): ${key}`);
  return tenantId;
}

export async function putObject(key: string, body: Uint8Array<ArrayBuffer>, contentType?: string) {
  const tenantId = tenantIdFromKey(key);
  const type = contentType || 'application/octet-stream';
  const fields = { key, contentType: type };
  const upload = await postForTenant<{ url?: string }>('storage-presign', tenantId, fields, REQUEST);
  if (!upload?.url) throw refused('upload_failed', 'The control service returned no upload address');

  // The address is signed for exactly this content type.
  const request = { method: 'PUT', headers: { 'Content-Type': type }, body };
  const { ok, status, text } = await exchange(upload.url, request, uploadTimeoutMs(body.length));
  if (!ok) throw refused('upload_failed', `R2 upload failed: HTTP ${status} ${text.trim()}`);
  return key;
}

/**
 * Refuses keys outside these folders of the tenant. Keys come from the screens, and a user who may edit teachers must
 * not be able to delete the images of exams.
 */
export async function deleteObject(tenantId: string, folders: string[], key: string | null) {
  if (!key) return;
  const isThere = folders.some(folder => key.startsWith(`tenants/${tenantId}/${folder}/`));
  if (tenantIdFromKey(key) !== tenantId || !isThere) throw new Error(`Storage key of another owner: ${key}`);
  await postForTenant('storage-delete', tenantId, { key }, REQUEST);
}

/** Never fails, since a file that stays in the storage does no harm. */
export async function discard(what: string, remove: () => Promise<void>) {
  try {
    await remove();
  } catch (error) {
    console.warn(`[storage] failed to delete ${what}:`, (error as Error).message);
  }
}
