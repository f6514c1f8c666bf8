import { isRecord } from '../../../common/centre-settings.ts';
import { digitsOnly, normalizePhone } from '../../../common/phone.ts';
import { addressSetting } from '../../settings.ts';
import { exchange, parseJson, withoutSecrets } from '../outside.ts';

const TIMEOUT_MS = 15_000;

/** As the gateway dials: without its country code, 010… is a stranger's number. Null for what is no valid phone. */
export function dialledNumber(phone: string) {
  const number = normalizePhone(phone);
  return number && digitsOnly(number);
}

/**
 * Hands one message to the UltraMsg gateway. `to` is a `dialledNumber`. A refusal is answered,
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
    /** It took nothing, and asks to be tried again. */
    isBusy: status === 429 || status === 503,
    id: (reply.id ?? null) as string | number | null,
    // The gateway names wrong fields in a list of records, and may quote the token that it refuses.
    detail: withoutSecrets(typeof reason === 'string' ? reason : JSON.stringify(reason), [token]),
  };
}
