import { DrizzleQueryError } from 'drizzle-orm';
import { DatabaseError } from 'pg';

/** PostgreSQL refused a statement. Doesn't contain the statement's values, which may be personal data. */
export class StatementError extends Error {
  readonly code: string | undefined;
  readonly constraint: string | undefined;
  readonly table: string | undefined;
  readonly column: string | undefined;
  /** Only for foreign keys, where it names an id and a table. Other details quote names, phones and whole rows. */
  readonly detail: string | undefined;

  constructor(refusal: DatabaseError) {
    super(
      isDataException(refusal)
        ? `A value was refused (${refusal.code}, ${refusal.routine})`
        : refusal.message,
    );
    // PostgreSQL 18 has a new code for `on delete restrict`. Callers know the older one.
    this.code = refusal.code === '23001' ? '23503' : refusal.code;
    this.constraint = refusal.constraint;
    this.table = refusal.table;
    this.column = refusal.column;
    this.detail = this.code === '23503' ? refusal.detail : undefined;
  }
}

/** Only these errors quote the value in their message. */
const isDataException = (refusal: DatabaseError) => refusal.code?.startsWith('22');

/** The database can't be reached. The cause is an error of the operating system, the driver or the server. */
export class ConnectionLostError extends Error {
  readonly code = 'CONNECTION_LOST';
  /** The statement may have been executed. */
  readonly isUnanswered: boolean;

  constructor(failure: unknown) {
    // If a host name has several addresses, there is one error for each, inside one without a message.
    super((failure instanceof AggregateError ? failure.errors[0] : (failure as Error)).message, {
      cause: failure,
    });
    this.isUnanswered = isUnanswered(failure);
  }
}

/** These codes come from a connection pooler that has lost the database. */
const isUnanswered = (error: unknown) =>
  !(error instanceof DatabaseError) || /^(08...|XX000)$/.test(error.code ?? '');

/** The server accepts no more connections. */
export const isFull = (error: unknown) => error instanceof DatabaseError && error.code === '53300';

/**
 * The server is shutting down or starting, has ended what was idle for too long, or takes no changes (25006): after a
 * failover, the connection still leads to the old server, and a new one to the other.
 */
const HUNG_UP = /^(57P0[1-35]|25P03|25006)$/;

export const isLostConnection = (error: unknown) =>
  isUnanswered(error) || isFull(error) || HUNG_UP.test((error as DatabaseError).code ?? '');

/** Unwraps Drizzle's error, whose message contains the statement's values. */
export function plainError(error: unknown): unknown {
  const cause = error instanceof DrizzleQueryError ? error.cause : error;
  return cause instanceof DatabaseError ? new StatementError(cause) : cause;
}
