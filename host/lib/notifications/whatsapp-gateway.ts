import { today } from '../../../common/day.ts';
import { isRecord } from '../../../common/input.ts';
import { digitsOnly, normalizePhone } from '../../../common/phone.ts';
import { addressSetting } from '../../settings.ts';
import { type FailureFlags, Outbox, type Round } from '../outbox.ts';
import { exchange, parseJson, withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';

const TIMEOUT_MS = 15_000;
/** For questions that keep a message waiting. */
const QUESTION_TIMEOUT_MS = 5000;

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
  /** Overtakes the others in the gateway's queue, which can take it an hour. */
  isUrgent?: boolean;
}

const outbox = new Outbox();

/** Throws a `GatewayRefusal` if the gateway refuses the message, or accepts it and can't deliver it. */
export async function sendChatMessage(account: GatewayAccount, message: ChatMessage, round: Round) {
  const report = await outbox.carry(
    async () => account,
    async () => {
      await assertLinked(account);
      return post(account, message);
    },
    round,
  );
  // The next message is on its way meanwhile.
  await assertOnWhatsApp(account, message);
  return report;
}

/** Nothing is asked before, so that the answer to the message itself tells what is wrong with the account. */
export async function sendTestMessage(account: GatewayAccount, message: ChatMessage) {
  const report = await outbox.carry(
    async () => account,
    () => post(account, message),
  );
  await assertLinked(account);
  await assertOnWhatsApp(account, message);
  return report;
}

export class GatewayRefusal extends Error {
  constructor(message: string, flags: FailureFlags & { reason?: Reason }) {
    super(message);
    Object.assign(this, flags);
  }
}

/** Without the centre's phone, the gateway accepts messages all the same, and lets them expire after a day. */
async function assertLinked(account: GatewayAccount) {
  const answer = await ask(account, 'instance/status', {}, QUESTION_TIMEOUT_MS);
  const state = (answer as { accountStatus?: { status?: string } } | undefined)?.accountStatus?.status;
  if (!state || state === 'authenticated') return;
  throw new GatewayRefusal(`The phone is not linked: ${state}`, {
    isOutage: true,
    reason: 'whatsapp_unlinked',
  });
}

/** The numbers that had WhatsApp today. Tomorrow they are asked about again, since people change them. */
let found = { day: '', numbers: new Set<string>() };

async function assertOnWhatsApp(account: GatewayAccount, { to }: ChatMessage) {
  if (found.day !== today()) found = { day: today(), numbers: new Set() };
  if (found.numbers.has(to)) return;
  const check = (query = {}) =>
    ask(account, 'contacts/check', { chatId: `${to}@c.us`, ...query }).catch(() => undefined);
  let answer = await check();
  // The gateway keeps its answers for three days, and WhatsApp may have been installed since.
  if (answer === 'invalid') answer = (await check({ nocache: 'true' })) ?? answer;
  if (answer === 'valid') found.numbers.add(to);
  if (answer === 'invalid') {
    throw new GatewayRefusal('The number has no WhatsApp', { reason: 'whatsapp_missing' });
  }
}

/** The `status` that the gateway answers; undefined if it doesn't say. Only throws if there is no connection. */
async function ask(
  account: GatewayAccount,
  call: string,
  query: Record<string, string>,
  timeoutMs = TIMEOUT_MS,
) {
  const url = `${addressOf(account, call)}?${new URLSearchParams({ token: account.token, ...query })}`;
  const reply = await exchange(url, {}, timeoutMs).catch((failure: FailureFlags) => {
    if (failure.isUntaken) throw failure;
  });
  const answer = parseJson(reply?.text ?? '');
  return isRecord(answer) ? answer.status : undefined;
}

const addressOf = ({ instanceId }: GatewayAccount, call: string) =>
  `${addressSetting('WHATSAPP_GATEWAY_URL')}/${encodeURIComponent(instanceId)}/${call}`;

async function post(account: GatewayAccount, { to, body, isUrgent }: ChatMessage) {
  const { token } = account;
  const request = {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ token, to, body, priority: isUrgent ? '1' : '10' }).toString(),
  };
  const { ok, status, text } = await exchange(addressOf(account, 'messages/chat'), request, TIMEOUT_MS);
  const parsed = parseJson(text);
  const reply = isRecord(parsed) ? parsed : {};
  const reason = reply.error || reply.message || `HTTP ${status}`;
  if (ok && (reply.sent === true || reply.sent === 'true')) {
    return { id: (reply.id ?? null) as string | number | null };
  }
  // The reason can be a list of wrong fields, and can quote the token.
  const detail = withoutSecrets(typeof reason === 'string' ? reason : JSON.stringify(reason), [token]);
  const isBusy = status === 429 || status === 503;
  throw new GatewayRefusal(detail, { isBusy, isUntaken: isBusy });
}
