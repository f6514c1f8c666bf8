import { toast } from 'sonner';
import { keyOfCode } from '../../../common/refusal-codes.ts';
import { isTextKey, type TextKey, type TextParams } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { VerticalT } from '../contexts/language.tsx';
import { rightName } from '../display/rights.ts';

/** Of the host to its database or to a service outside. */
export const isLostConnection = ({ name, code }: Partial<CallFailure>) =>
  code === 'CONNECTION_LOST' || name === 'NetworkError';

/** `codes` for a call to the control service whose own text would blame the user: a gateway with nobody behind it. */
export const SERVICE_AWAY: Record<string, TextKey> = {
  HTTP_502: 'toasts.network_error',
  HTTP_503: 'toasts.network_error',
  HTTP_504: 'toasts.network_error',
};

/**
 * What to tell the user: the text of the error's code, filled from its details, else the screen's own text, else
 * the error's message. A lost connection is told as that: many a screen's text guesses at another cause. Why the
 * host refused stands on a second line, or alone where neither code nor screen have a text.
 */
export function errToMessage(
  error: unknown,
  t: VerticalT,
  fallback: TextKey = 'common.error_generic',
): string {
  const { code, message, name, details, reason } = (error ?? {}) as Partial<CallFailure>;
  const tell = (key: string) => (isTextKey(key) ? t(key, details as TextParams | undefined) : undefined);
  const ofCode = code && (missingRight(details, t) ?? tell(keyOfCode(code)));
  const why = reason && tell(`errors.${reason}`);
  if (!ofCode && isLostConnection({ name, code })) return why || t('toasts.network_error');
  const ofScreen = fallback === 'common.error_generic' ? undefined : t(fallback);
  return [ofCode ?? ofScreen, why].filter(Boolean).join('\n') || message || t(fallback);
}

function missingRight(details: unknown, t: VerticalT) {
  const { permissionKeys } = (details ?? {}) as { permissionKeys?: string[] };
  const names = permissionKeys?.map(key => rightName(key, t)).join(' / ');
  return names && t('permissions.missing_right', { right: names });
}

/** The toast of a message that may have a second line. A lasting one stays until it is closed. */
export function toastMessage(message: string, tone: Tone = 'error', look: Look = {}) {
  const { lasting, next, about, holds } = look;
  const [text, ...lines] = message.split('\n');
  const [first, second] = next ?? [];
  const shown = toast[tone](text, {
    description: lines.join('\n') || undefined,
    action: first,
    cancel: second,
    ...(tone === 'error' && { duration: 5000 }),
    ...(next && { duration: NEXT_SHOWN_MS }),
    ...(lasting && { duration: Number.POSITIVE_INFINITY }),
  });
  if (about) replaceFormer(about, shown);
  if (holds) watch(shown, holds);
}

/** Of each thing that toasts are about. A new one is no update: that would keep the former one's duration. */
const standing = new Map<string, string | number>();

function replaceFormer(about: string, id: string | number) {
  const former = standing.get(about);
  if (former !== undefined) toast.dismiss(former);
  standing.set(about, id);
}

const HOLDS_MS = 4000;

/** Takes a toast away once it is no longer so. */
async function watch(id: string | number, holds: () => Promise<boolean>) {
  const isShown = () => toast.getToasts().some(shown => shown.id === id);
  do await new Promise(resolve => setTimeout(resolve, HOLDS_MS));
  while (isShown() && (!document.hasFocus() || (await holds().catch(() => true))));
  toast.dismiss(id);
}

/** Long enough to read what is offered, and to go there. */
const NEXT_SHOWN_MS = 12_000;

/** `lasting` if it leaves work. */
interface Look {
  lasting?: boolean;
  /** What it is about: the next toast about the same takes its place. */
  about?: string;
  /** Asked every few seconds while it stands: whether what it says is still so. */
  holds?: () => Promise<boolean>;
  next?: { label: string; onClick: () => void }[];
}

type Tone = 'success' | 'info' | 'warning' | 'error';

/** A button of a toast; it has room for two. */
export interface NextStep {
  label: TextKey;
  go: () => void;
}

/** Something to tell the user: a text, or one with its values and the look of its toast. */
export type Message = TextKey | MessageWithLook;

interface MessageWithLook {
  key: TextKey;
  params?: TextParams;
  /** Below it, as they stand. */
  lines?: string[];
  tone?: Tone;
  lasting?: boolean;
  about?: string;
  holds?: () => Promise<boolean>;
  next?: NextStep[];
}

export function toNotice(message: Message, t: VerticalT) {
  const {
    key,
    params,
    lines = [],
    next,
    ...look
  }: MessageWithLook = typeof message === 'string' ? { key: message } : message;
  return {
    text: [t(key, params), ...lines].join('\n'),
    ...look,
    next: next?.map(({ label, go }) => ({ label: t(label), onClick: go })),
  };
}

/** Stops an action with a text of the screen. */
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
