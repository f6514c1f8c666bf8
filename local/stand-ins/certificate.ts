/*
 * Builds an EC key pair and an X.509 certificate signed with it, both returned as PEM text. The
 * certificate is nested from the inside out: `der` wraps bytes in a tag and a length, and the
 * other helpers build on it.
 */
import { generateKeyPairSync, randomBytes, sign, X509Certificate } from 'node:crypto';

/**
 * Self-signed, for 127.0.0.1 and a name that leads nowhere. Built by hand: Node.js can't create certificates, and
 * openssl may be missing.
 */
export function createCertificate() {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const algorithm = sequence(oid(ECDSA_WITH_SHA256));
  const name = sequence(der(SET, sequence(oid(COMMON_NAME), der(TEXT, Buffer.from('Local stand-in')))));
  const hosts = sequence(
    der(IP_ADDRESS, Buffer.from([127, 0, 0, 1])),
    der(HOST_NAME, Buffer.from('*.stand-in.test')),
  );
  // The standard fixes the order of these fields. The name appears twice, as issuer and as
  // subject, which is what makes the certificate self-signed. The first byte of the serial number
  // keeps it positive.
  const content = sequence(
    der(VERSION, der(INTEGER, Buffer.from([2]))),
    der(INTEGER, Buffer.from([1]), randomBytes(8)),
    algorithm,
    name,
    sequence(der(TIME, Buffer.from('200101000000Z')), der(TIME, Buffer.from('491231000000Z'))),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    der(EXTENSIONS, sequence(sequence(oid(ALTERNATIVE_NAMES), der(BYTES, hosts)))),
  );
  // The signature covers exactly the encoded `content`. The zero before it says that no bits of
  // the last byte are unused.
  const signature = der(BITS, Buffer.from([0]), sign('sha256', content, privateKey));
  return {
    cert: new X509Certificate(sequence(content, algorithm, signature)).toString(),
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
  };
}

const [INTEGER, BITS, BYTES, OID, TEXT, TIME, SEQUENCE, SET] = [2, 3, 4, 6, 12, 23, 48, 49];
const [HOST_NAME, IP_ADDRESS, VERSION, EXTENSIONS] = [0x82, 0x87, 0xa0, 0xa3];
const [ECDSA_WITH_SHA256, COMMON_NAME, ALTERNATIVE_NAMES] = ['2a8648ce3d040302', '550403', '551d11'];

const sequence = (...parts: Buffer[]) => der(SEQUENCE, ...parts);
const oid = (hex: string) => der(OID, Buffer.from(hex, 'hex'));

function der(tag: number, ...parts: Buffer[]) {
  const content = Buffer.concat(parts);
  const size = content.length;
  // Lengths below 128 take one byte; longer ones start with a byte that counts the length bytes.
  // So 200 becomes 81 C8 and 300 becomes 82 01 2C in hex. Two length bytes reach up to 65535.
  const length = size < 128 ? [size] : size < 256 ? [0x81, size] : [0x82, size >> 8, size & 255];
  return Buffer.concat([Buffer.from([tag, ...length]), content]);
}
