import { type KeyLike, sign, verify } from 'node:crypto';

export interface Release {
  version: string;
  /** When it was packaged, as an ISO instant. */
  date: string;
  /** As `PLATFORM` names it. */
  platform: string;
  /** The archive's address, relative to the feed's. */
  file: string;
  size: number;
  /** In hex digits. */
  sha512: string;
  /** The columns that it works with, by table. Only the newest of a platform tells them. */
  columns?: Columns;
}

export type Columns = Record<string, string[]>;

/** What an installation can take: the releases for its system and its processor. */
export const PLATFORM = `${process.platform}-${process.arch}`;

/** The name of the list in the feed's folder. */
export const RELEASE_LIST = 'releases.json';

/** The list travels as text inside its envelope, so that exactly the signed bytes are checked. */
export function signReleaseList(releases: Release[], privateKey: KeyLike): string {
  const signed = JSON.stringify(releases);
  const signature = sign(null, Buffer.from(signed), privateKey).toString('base64');
  return JSON.stringify({ signed, signature });
}

export function readReleaseList(envelope: string, publicKey: KeyLike): Release[] {
  try {
    const { signed, signature } = JSON.parse(envelope);
    if (verify(null, Buffer.from(signed), publicKey, Buffer.from(signature, 'base64')))
      return JSON.parse(signed);
  } catch {
    // Some networks answer every request with a page of their own.
  }
  throw new UpdateError('UPDATE_LIST_REFUSED', 'The list of releases does not carry the right signature');
}

/** Versions are three numbers with dots between; positive when `a` is the newer one. */
export function compareVersions(a: string, b: string): number {
  return a.localeCompare(b, 'en', { numeric: true });
}

/** A reason of our own; the screens have a text for each code. */
export class UpdateError extends Error {
  readonly code: string;
  constructor(code: string, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}
