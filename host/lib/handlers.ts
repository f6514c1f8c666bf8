import type { Handler, OperationName } from '../bridge.ts';
import { getCurrentSession, type SessionContext } from './identity/session.ts';

/** What the screens get in place of an error. Nothing else of an error leaves the host. */
export interface ErrorReply {
  __error: true;
  message: string;
  code?: string;
  name?: string;
  details?: unknown;
}

export class AuthError extends Error {
  readonly code = 'AUTH_REQUIRED';
  constructor(message = 'Not authenticated') {
    super(message);
  }
}

export class ForbiddenError extends Error {
  readonly code = 'FORBIDDEN';
  constructor(message = 'Forbidden') {
    super(message);
  }
}

/** A refusal that the screens tell apart by its code; `details` reach them too, as plain data. */
export const codedError = (code: string, message: string, details?: unknown) =>
  Object.assign(new Error(message), { code }, details === undefined ? {} : { details });

/* Under the wrong wrapper, the caller's value would pass for the session, or the session for the value. */
type ParametersOf<N extends OperationName> = Handler<N> extends (...args: infer P) => unknown ? P : never;
type WithoutSession<N extends OperationName> =
  Required<ParametersOf<N>> extends [SessionContext, ...unknown[]]
    ? 'This handler takes the session: it needs authedHandler or mutationHandler'
    : Handler<N>;
type WithSession<N extends OperationName> =
  ParametersOf<N> extends [] | [SessionContext, ...unknown[]]
    ? Handler<N>
    : 'This handler does not take the session first: it needs publicHandler';

type Run = (value: unknown) => unknown;
const operations = new Map<string, Run>();

/** Registers an operation that needs no session and works for the installation's bound tenant. */
export function publicHandler<N extends OperationName>(name: N, handler: NoInfer<WithoutSession<N>>) {
  register(name, handler as Run);
}

/** Registers an operation for a signed-in user, whose session is the handler's first argument. */
export function authedHandler<N extends OperationName>(name: N, handler: NoInfer<WithSession<N>>) {
  const run = handler as (ctx: SessionContext, value: unknown) => unknown;
  register(name, value => {
    const ctx = getCurrentSession();
    if (!ctx?.user) throw new AuthError();
    return run(ctx, value);
  });
}

/** The same contract as `authedHandler`, for the operations that change business data. */
export const mutationHandler = authedHandler;

function register(name: string, run: Run) {
  if (operations.has(name)) throw new Error(`Operation registered twice: ${name}`);
  operations.set(name, run);
}

/** Answers one request of the bridge; whatever happens, there is exactly one reply. */
export async function answer(name: string, value: unknown): Promise<unknown> {
  try {
    const run = operations.get(name);
    if (!run) throw codedError('UNKNOWN_OPERATION', `Unknown operation: ${name}`);
    return await run(value);
  } catch (error) {
    // The trace only: an error's other fields can carry passwords, tokens and rows.
    console.error(`[${name}]`, error instanceof Error ? error.stack : 'failed without an error');
    return serializeError(error);
  }
}

export function serializeError(error: unknown): ErrorReply {
  const { message, code, name, details } = (error ?? {}) as Partial<ErrorReply>;
  return {
    __error: true,
    message: typeof message === 'string' && message ? message : 'Unknown error',
    ...(code !== undefined && { code }),
    ...(name !== undefined && { name }),
    ...(details !== undefined && { details }),
  };
}
