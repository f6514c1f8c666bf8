import { type Reason, reasonOf } from './reasons.ts';

/** What the screens get in place of an error. Nothing else of an error leaves the host. */
export interface ErrorReply {
  __error: true;
  message: string;
  code?: string;
  name?: string;
  details?: unknown;
  /** Names the text in `errors` that tells a person why. */
  reason?: string;
}

export class AuthError extends Error {
  readonly code = 'AUTH_REQUIRED';
  constructor(message = 'Not authenticated') {
    super(message);
  }
}

export class ForbiddenError extends Error {
  readonly code = 'FORBIDDEN';
  readonly reason: Reason = 'owner_only';
  constructor(message = 'Forbidden') {
    super(message);
  }
}

export function serializeError(error: unknown): ErrorReply {
  const { message, code, name, details } = (error ?? {}) as Partial<ErrorReply>;
  const reason = reasonOf(error);
  return {
    __error: true,
    message: typeof message === 'string' && message ? message : 'Unknown error',
    ...(code !== undefined && { code }),
    ...(name !== undefined && { name }),
    ...(details !== undefined && { details }),
    ...(reason && { reason }),
  };
}
