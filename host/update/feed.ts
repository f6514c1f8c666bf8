import { type KeyLike, sign, verify } from 'node:crypto';

export interface Release {
  version: string;
  /** When it was packaged, as an ISO instant. */
  date: string;
  /** As `PLATFORM` or `FIRST_PLATFORM` names it. */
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

interface ReleaseList {
  /** When it was signed, as an ISO instant. The first installations refuse a list older than one already seen. */
  date: string;
  releases: Release[];
}

/** What an installation can take: its system, its processor, and how the archive is packed. */
export const PLATFORM = `${process.platform}-${process.arch}-zstd`;
/** The same for the first installations, which unpack gzip. */
export const FIRST_PLATFORM = `${process.platform}-${process.arch}`;
/** The name of the list in the feed's folder. */
export const RELEASE_LIST = 'releases.json';

/** The list travels as text inside its envelope, so that exactly the signed bytes are checked. */
export function signReleaseList(list: ReleaseList, privateKey: KeyLike): string {
  const signed = JSON.stringify(list);
  const signature = sign(null, Buffer.from(signed), privateKey).toString('base64');
  return JSON.stringify({ signed, signature });
}

export function readReleaseList(envelope: string, publicKey: KeyLike): ReleaseList {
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
