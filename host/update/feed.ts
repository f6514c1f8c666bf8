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
}

interface ReleaseList {
  /** When it was signed, as an ISO instant. A list older than one already seen is a replay. */
  date: string;
  releases: Release[];
}

export const PLATFORM = `${process.platform}-${process.arch}`;
/** The name of the list in the feed's folder. */
export const RELEASE_LIST = 'releases.json';

/** The list travels as text inside its envelope, so that exactly the signed bytes are checked. */
export function signReleaseList(list: ReleaseList, privateKey: KeyLike): string {
  const signed = JSON.stringify(list);
  const signature = sign(null, Buffer.from(signed), privateKey).toString('base64');
  return JSON.stringify({ signed, signature });
}

export function readReleaseList(envelope: string, publicKey: KeyLike): ReleaseList {
  const { signed, signature } = JSON.parse(envelope);
  if (!verify(null, Buffer.from(signed), publicKey, Buffer.from(signature, 'base64')))
    throw new Error('The list of releases does not carry the right signature');
  return JSON.parse(signed);
}

/** Versions are three numbers with dots between; positive when `a` is the newer one. */
export function compareVersions(a: string, b: string): number {
  return a.localeCompare(b, 'en', { numeric: true });
}
