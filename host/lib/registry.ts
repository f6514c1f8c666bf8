import type { Operations } from '../operations.ts';
import { AuthError, serializeError } from './errors.ts';
import { getCurrentSession, type SessionContext } from './identity/session.ts';
import { codedError } from './reasons.ts';
import { finishBeforeEnd } from './under-way.ts';

type Operation = (...args: never[]) => unknown;

/* Registered as the wrong kind, an operation would take the caller's value for its session, or the other way round. */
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
 * Public operations need no session and work for the centre of this installation. All others get the signed-in user's
 * session as their first argument.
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

/** Never fails: an error becomes a reply. */
export const answer = (name: string, value: unknown) => finishBeforeEnd(perform(name, value));

async function perform(name: string, value: unknown) {
  try {
    const run = registered.get(name);
    if (!run) throw codedError('UNKNOWN_OPERATION', `Unknown operation: ${name}`);
    return await run(value);
  } catch (error) {
    // Only the stack: an error's other fields can contain passwords, tokens and rows.
    console.error(`[${name}]`, error instanceof Error ? error.stack : 'failed without an error');
    return serializeError(error);
  }
}
