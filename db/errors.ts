import { DrizzleQueryError } from 'drizzle-orm';
import { DatabaseError } from 'pg';

/** A statement that PostgreSQL refused: what callers act on, and none of the values it carried. */
export class StatementError extends Error {
  readonly code: string | undefined;
  readonly constraint: string | undefined;
  readonly table: string | undefined;
  readonly column: string | undefined;
  /** Of a foreign key only, where it names ids and a table. Other details quote names, phones and whole rows. */
  readonly detail: string | undefined;

  constructor(refusal: DatabaseError) {
    super(
      isDataException(refusal)
        ? `A value was refused (${refusal.code}, ${refusal.routine})`
        : refusal.message,
    );
    // Since version 18 a foreign key that restricts has a code of its own; callers know the older one.
    this.code = refusal.code === '23001' ? '23503' : refusal.code;
    this.constraint = refusal.constraint;
    this.table = refusal.table;
    this.column = refusal.column;
    this.detail = this.code === '23503' ? refusal.detail : undefined;
  }
}

/** The one class of errors whose messages quote the offending value. */
const isDataException = (refusal: DatabaseError) => refusal.code?.startsWith('22');

/** The database is out of reach, in whatever words the system, the driver or the server says it. */
export class ConnectionLostError extends Error {
  readonly code = 'CONNECTION_LOST';
  /** The statement may have been carried out all the same. */
  readonly isUnanswered: boolean;

  constructor(failure: unknown) {
    // A host name with several addresses fails once for each, under an empty message.
    super((failure instanceof AggregateError ? failure.errors[0] : (failure as Error)).message, {
      cause: failure,
    });
    this.isUnanswered = isUnanswered(failure);
  }
}

/** A pooler in front of the database says by a code of its own that its line broke. */
const isUnanswered = (error: unknown) =>
  !(error instanceof DatabaseError) || Boolean(error.code?.startsWith('08'));

/** The server has no room for a further connection. */
export const isFull = (error: unknown) => error instanceof DatabaseError && error.code === '53300';

/** Shutting down, starting, or tired of a transaction that fell silent: such a connection serves nobody. */
const HUNG_UP = /^(57P0[1-3]|25P03)$/;

export const isLostConnection = (error: unknown) =>
  isUnanswered(error) || isFull(error) || HUNG_UP.test((error as DatabaseError).code ?? '');

/** The error behind the query builder's own, whose message lists the statement's values. */
export function plainError(error: unknown): unknown {
  const cause = error instanceof DrizzleQueryError ? error.cause : error;
  return cause instanceof DatabaseError ? new StatementError(cause) : cause;
}
