import { toast } from 'sonner';
import { keyOfCode } from '../../../common/refusal-codes.ts';
import { isTextKey, type TextKey, type TextParams } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { Outage } from '../../../host/lib/notifications/notice.ts';
import type { VerticalT } from '../contexts/language.tsx';
import { rightName } from '../display/rights.ts';
import { refreshShown } from './outdated.ts';

/** The host couldn't reach the database or an outside service. */
export const isLostConnection = ({ name, code }: Partial<CallFailure>) =>
  code === 'CONNECTION_LOST' || name === 'NetworkError';

/** `codes` for calls to the control service whose `failed` text blames the user, while in fact the service is down. */
export const SERVICE_AWAY: Record<string, TextKey> = {
  HTTP_502: 'toasts.network_error',
  HTTP_503: 'toasts.network_error',
  HTTP_504: 'toasts.network_error',
};

/**
 * The text of the error's code, else the screen's `fallback`, with the host's reason or the missing right on a second
 * line. Without any of them, the error's message. A lost connection is always named, since a screen's text may suggest
 * another cause.
 */
export function errToMessage(
  error: unknown,
  t: VerticalT,
  fallback: TextKey = 'common.error_generic',
): string {
  const { code, message, name, details, reason } = (error ?? {}) as Partial<CallFailure>;
  const tell = (key: string) => textOf(key, t, details as TextParams | undefined);
  const ofCode = code && tell(keyOfCode(code));
  const why = reason ? tell(`errors.${reason}`) : missingRight(details, t);
  if (!ofCode && isLostConnection({ name, code })) return why || t('toasts.network_error');
  const ofScreen = fallback === 'common.error_generic' ? undefined : t(fallback);
  return [ofCode ?? ofScreen, why].filter(Boolean).join('\n') || message || t(fallback);
}

const textOf = (key: string, t: VerticalT, params?: TextParams) =>
  isTextKey(key) ? t(key, params) : undefined;

function missingRight(details: unknown, t: VerticalT) {
  const { permissionKeys } = (details ?? {}) as { permissionKeys?: string[] };
  return permissionKeys?.map(key => rightName(key, t)).join(' / ');
}

/**
 * The first line of the message is the toast's title. What takes time to read, or has buttons, is shown for twelve seconds.
 */
export function toastMessage(message: string, tone: Tone = 'error', [first, second]: ToastButton[] = []) {
  const [text, ...lines] = message.split('\n');
  const description = lines.join('\n') || undefined;
  const isLong = first || description || message.length > LONG_TEXT;
  const same = toast
    .getToasts()
    .find(shown => 'title' in shown && shown.title === text && shown.description === description);
  // Side by side, the failures of three presses would cover the page.
  if (tone === 'error' && same) toast.dismiss(same.id);
  toast[tone](text, {
    description,
    action: first,
    cancel: second,
    duration: isLong ? 12_000 : tone === 'error' ? 5000 : undefined,
  });
}

const LONG_TEXT = 80;

interface ToastButton {
  label: string;
  onClick: () => void;
}

type Tone = 'success' | 'info' | 'warning' | 'error';

/** A button of a toast, which has room for two. */
export interface NextStep {
  label: TextKey;
  go: () => void;
}

/** A text, alone or with its values and the look of its toast. */
export type Message = TextKey | MessageWithLook;

export interface MessageWithLook {
  key: TextKey;
  params?: TextParams;
  /** Each is shown on a line of its own. */
  why?: Outage[];
  /** Further lines. */
  more?: { key: TextKey; params?: TextParams }[];
  tone?: Tone;
  next?: NextStep[];
}

export function toNotice(message: Message, t: VerticalT) {
  const {
    why = [],
    more = [],
    tone,
    next,
    ...first
  }: MessageWithLook = typeof message === 'string' ? { key: message } : message;
  const lines = [first, ...more].map(({ key, params }) => t(key, params));
  const reasons = why.map(({ reason, details }) => textOf(`errors.${reason}`, t, details));
  return {
    text: [...lines, ...reasons].join('\n'),
    tone,
    next: next?.map(({ label, go }) => ({ label: t(label), onClick: go })),
  };
}

/** Stops an action and shows this text. */
export function refuse(key: TextKey, params?: TextParams): never {
  throw new Refusal({ key, params });
}

export class Refusal extends Error {
  readonly reason: Message;
  constructor(reason: Message) {
    super('Refused by the screen');
    this.reason = reason;
  }
}

/** Mostly a colleague has changed or deleted the row. A save without an answer may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}
