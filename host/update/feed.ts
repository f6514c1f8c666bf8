import { type KeyLike, sign, verify } from 'node:crypto';

export interface Release {
  version: string;
  /** When it was packaged. */
  date: string;
  /** See `PLATFORM`. */
  platform: string;
  /** The archive's name in the feed's folder. */
  file: string;
  size: number;
  /** In hex digits. */
  sha512: string;
  /** The database columns that this version needs. Only given for the newest version of each platform. */
  columns?: Columns;
}

/** Keyed by table name. */
export type Columns = Record<string, string[]>;

/** Only releases for the same operating system and processor can be installed. */
export const PLATFORM = `${process.platform}-${process.arch}`;

export const RELEASE_LIST = 'releases.json';

/** The list is sent as text within JSON, so that the signature is checked against exactly the signed bytes. */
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
    // Not JSON: some networks answer every request with their login page.
  }
  throw new UpdateError('UPDATE_LIST_REFUSED', 'The list of releases does not carry the right signature');
}

/** Positive if `a` is newer. */
export function compareVersions(a: string, b: string): number {
  return a.localeCompare(b, 'en', { numeric: true });
}

/** The screens have a text for each code. */
export class UpdateError extends Error {
  readonly code: string;
  constructor(code: string, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}
