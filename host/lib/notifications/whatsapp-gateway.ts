import { isRecord } from '../../../common/centre-settings.ts';
import { addressSetting } from '../../settings.ts';
import { exchange, parseJson, withoutSecrets } from '../outside.ts';

const TIMEOUT_MS = 15_000;

/**
 * Hands one message to the UltraMsg gateway. `to` is digits only, with the country code. A refusal is answered,
 * with its reason as `detail`; only a gateway that can't be reached in time raises.
 */
export async function postChatMessage(
  { instanceId, token }: { instanceId: string; token: string },
  to: string,
  body: string,
) {
  const url = `${addressSetting('WHATSAPP_GATEWAY_URL')}/${encodeURIComponent(instanceId)}/messages/chat`;
  const request = {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ token, to, body, priority: '10' }).toString(),
  };
  const { ok, status, text } = await exchange(url, request, TIMEOUT_MS);
  const parsed = parseJson(text);
  const reply = isRecord(parsed) ? parsed : {};
  const reason = reply.error || reply.message || `HTTP ${status}`;
  return {
    sent: ok && (reply.sent === true || reply.sent === 'true'),
    id: (reply.id ?? null) as string | number | null,
    // The gateway names wrong fields in a list of records, and may quote the token that it refuses.
    detail: withoutSecrets(typeof reason === 'string' ? reason : JSON.stringify(reason), [token]),
  };
}
