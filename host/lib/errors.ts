import { type Reason, reasonOf } from './reasons.ts';

/** All that the screens get of an error. */
export interface ErrorReply {
  __error: true;
  message: string;
  code?: string;
  name?: string;
  details?: unknown;
  /** The key of a text in `errors` that says why. */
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
