import type { Operations } from '../operations.ts';
import { renewDbCredentialAfter } from './control/credential.ts';
import { getCurrentSession, type SessionContext } from './identity/session.ts';
import { type Reason, type RefusalCode, reasonOf } from './reasons.ts';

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

/**
 * A refusal by whose code a caller goes on: a screen asks a question, another program tries again. `details` reach it
 * as plain data. Where a person only has to read why, it is `refused`.
 */
export const codedError = (code: RefusalCode, message: string, details?: unknown) =>
  Object.assign(new Error(message), { code }, details === undefined ? {} : { details });

type Operation = (...args: never[]) => unknown;

/* Taken for the other kind, an operation would get the caller's value as its session, or the session as its value. */
type Public<F extends Operation> =
  Required<Parameters<F>> extends [SessionContext, ...unknown[]]
    ? 'This operation takes the session: it cannot be public'
    : F;
type SignedIn<F extends Operation> =
  Parameters<F> extends [] | [SessionContext, ...unknown[]]
    ? F
    : 'This operation does not take the session first: it has to be named as public';
type Checked<O extends Record<keyof O, Operation>, P> = {
  [M in keyof O]: M extends P ? Public<O[M]> : SignedIn<O[M]>;
};

type Run = (value: unknown) => unknown;
const registered = new Map<string, Run>();

/**
 * Registers operations of one group of the bridge. Those named as public need no session and work for the
 * installation's bound tenant; all others are for a signed-in user, whose session is their first argument.
 */
export function register<O extends Record<keyof O, Operation>, const P extends keyof O = never>(
  group: keyof Operations,
  operations: O & NoInfer<Checked<O, P>>,
  publicOnes: readonly P[] = [],
) {
  for (const [method, operation] of Object.entries<Operation>(operations)) {
    const name = `${group}.${method}`;
    if (registered.has(name)) throw new Error(`Operation registered twice: ${name}`);
    registered.set(name, publicOnes.includes(method as P) ? (operation as Run) : forSignedIn(operation));
  }
}

function forSignedIn(operation: Operation): Run {
  const run = operation as (ctx: SessionContext, value: unknown) => unknown;
  return value => {
    const ctx = getCurrentSession();
    if (!ctx?.user) throw new AuthError();
    return run(ctx, value);
  };
}

const underWay = new Set<Promise<unknown>>();

/** Quitting waits for this work, though its caller may not. */
export function finishBeforeEnd<T>(work: Promise<T>): Promise<T> {
  const tracked = work.finally(() => underWay.delete(tracked));
  underWay.add(tracked);
  return tracked;
}

/** Answers one request of the bridge; whatever happens, there is exactly one reply. */
export const answer = (name: string, value: unknown) => finishBeforeEnd(perform(name, value));

export async function operationsDone() {
  while (underWay.size) await Promise.allSettled(underWay);
}

async function perform(name: string, value: unknown) {
  try {
    const run = registered.get(name);
    if (!run) throw codedError('UNKNOWN_OPERATION', `Unknown operation: ${name}`);
    return await run(value);
  } catch (error) {
    // The trace only: an error's other fields can carry passwords, tokens and rows.
    console.error(`[${name}]`, error instanceof Error ? error.stack : 'failed without an error');
    renewDbCredentialAfter(error);
    return serializeError(error);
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
