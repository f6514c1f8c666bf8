import { isRecord } from '../../../common/input.ts';
import { digitsOnly, normalizePhone } from '../../../common/phone.ts';
import { addressSetting } from '../../settings.ts';
import { Outbox, type Round } from '../outbox.ts';
import { exchange, parseJson, withoutSecrets } from '../outside.ts';

const TIMEOUT_MS = 15_000;

/** With the country code: without it, 010… would be a stranger's number for the gateway. Null if it isn't valid. */
export function dialledNumber(phone: string) {
  const number = normalizePhone(phone);
  return number && digitsOnly(number);
}

interface GatewayAccount {
  instanceId: string;
  token: string;
}

interface ChatMessage {
  /** From `dialledNumber`. */
  to: string;
  body: string;
}

const outbox = new Outbox();

/** Throws a `GatewayRefusal` if the gateway refuses the message. */
export const sendChatMessage = (account: GatewayAccount, message: ChatMessage, round?: Round) =>
  outbox.carry(
    async () => account,
    () => post(account, message),
    round,
  );

export class GatewayRefusal extends Error {}

async function post({ instanceId, token }: GatewayAccount, { to, body }: ChatMessage) {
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
  if (ok && (reply.sent === true || reply.sent === 'true')) {
    return { id: (reply.id ?? null) as string | number | null };
  }
  // The reason can be a list of wrong fields, and can quote the token.
  const detail = withoutSecrets(typeof reason === 'string' ? reason : JSON.stringify(reason), [token]);
  const isBusy = status === 429 || status === 503;
  throw Object.assign(new GatewayRefusal(detail), { isBusy, isUntaken: isBusy });
}
