import { rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createTransport } from 'nodemailer';
import { SMTPServer } from 'smtp-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listen } from '../../local/stand-ins/listen.ts';
import { serializeError } from './errors.ts';
import { mailFailure } from './mail/failure.ts';
import { exchange } from './outside.ts';

/* The key of an antivirus that scans HTTPS, and certificates for it: valid, from 2099 on, and until 2020. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgGk6wIWEAAT75CaIF
tzT6yE5IR7mi/GhKJC/3P9kXG1KhRANCAATRCCvKnK6XlgFJe5og0wtIo9U2MBGa
C/ZOfD7heV0Ov2s62EtzkhTPLsCf3JTF/lMPdzIu7F2VRKZuBfcA6Olg
-----END PRIVATE KEY-----
`;
const VALID = `-----BEGIN CERTIFICATE-----
MIIBRTCB7aADAgECAgEBMAoGCCqGSM49BAMCMBIxEDAOBgNVBAMMB3NjYW5uZXIw
IBcNMjAwMTAxMDAwMDAwWhgPMjE5OTAxMDEwMDAwMDBaMBIxEDAOBgNVBAMMB3Nj
YW5uZXIwWTATBgcqhkjOPQIBBggqhkjOPQMBBwNCAATRCCvKnK6XlgFJe5og0wtI
o9U2MBGaC/ZOfD7heV0Ov2s62EtzkhTPLsCf3JTF/lMPdzIu7F2VRKZuBfcA6Olg
ozIwMDAPBgNVHREECDAGhwR/AAABMB0GA1UdDgQWBBQyFiJG3DfOnVwNb4khLLPe
bxo8LTAKBggqhkjOPQQDAgNHADBEAiAYEsZ9NcfG2GrG+j0QqCRX+LOo82XUp1Kj
8YavkDBU+wIgOsr8p1UvpdwAgHh54vbGOVkzf1qJ0CtKax55QoBxI9A=
-----END CERTIFICATE-----
`;
const NOT_YET_VALID = `-----BEGIN CERTIFICATE-----
MIIBRzCB76ADAgECAgECMAoGCCqGSM49BAMCMBIxEDAOBgNVBAMMB3NjYW5uZXIw
IhgPMjA5OTAxMDEwMDAwMDBaGA8yMTk5MDEwMTAwMDAwMFowEjEQMA4GA1UEAwwH
c2Nhbm5lcjBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABNEIK8qcrpeWAUl7miDT
C0ij1TYwEZoL9k58PuF5XQ6/azrYS3OSFM8uwJ/clMX+Uw93Mi7sXZVEpm4F9wDo
6WCjMjAwMA8GA1UdEQQIMAaHBH8AAAEwHQYDVR0OBBYEFDIWIkbcN86dXA1viSEs
s95vGjwtMAoGCCqGSM49BAMCA0cAMEQCIGgOgPJgsekkMBsAPxY4Nb9TrC3wAAWz
GClxbff81mZWAiAAk29xiZmY9b260X1SvSwgr0tfYg64j7u++4QQqooUyw==
-----END CERTIFICATE-----
`;
const EXPIRED = `-----BEGIN CERTIFICATE-----
MIIBRDCB66ADAgECAgEDMAoGCCqGSM49BAMCMBIxEDAOBgNVBAMMB3NjYW5uZXIw
HhcNMTkwMTAxMDAwMDAwWhcNMjAwMTAxMDAwMDAwWjASMRAwDgYDVQQDDAdzY2Fu
bmVyMFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcDQgAE0Qgrypyul5YBSXuaINMLSKPV
NjARmgv2Tnw+4XldDr9rOthLc5IUzy7An9yUxf5TD3cyLuxdlUSmbgX3AOjpYKMy
MDAwDwYDVR0RBAgwBocEfwAAATAdBgNVHQ4EFgQUMhYiRtw3zp1cDW+JISyz3m8a
PC0wCgYIKoZIzj0EAwIDSAAwRQIgN6YNn8sRLVWxM/4ykpFn84O3vd5ux740gjSP
YKvhdQACIQCZmkv3Jl4qsyy8GMgiovAvp00SJTt5vNhW9YvWlcl6KA==
-----END CERTIFICATE-----
`;

test.each([
  ['is trusted as the system trusts it', VALID, { text: 'scanned' }],
  ['names the clock if it is not valid yet', NOT_YET_VALID, { reason: 'clock_wrong' }],
  ['names the clock if it has expired', EXPIRED, { reason: 'clock_wrong' }],
])('the certificate of an antivirus %s', async (_, cert, outcome) => {
  const file = join(tmpdir(), `${crypto.randomUUID()}.pem`);
  writeFileSync(file, VALID + NOT_YET_VALID + EXPIRED);
  onTestFinished(() => rmSync(file));
  vi.stubEnv('SSL_CERT_FILE', file); // the system's list
  const server = createServer({ key, cert }, (_, response) => response.end('scanned'));
  onTestFinished(() => server.closeAllConnections());
  const url = `https://127.0.0.1:${await listen(server)}`;
  expect(await exchange(url, {}, 10_000).catch(serializeError)).toMatchObject(outcome);
});

test('a mail certificate that is not valid yet names the clock, not the mail settings', async () => {
  const server = new SMTPServer({ secure: true, key, cert: NOT_YET_VALID });
  server.on('error', () => {}); // the client hangs up
  onTestFinished(() => server.close());
  const port = await listen(server.server);
  const client = createTransport({ host: '127.0.0.1', port, secure: true, tls: { ca: NOT_YET_VALID } });
  const failure = await client.verify().catch(error => mailFailure(error, {}, false));
  expect(failure).toMatchObject({ reason: 'clock_wrong' });
});

test('a request was certainly not sent if no address of the service answers in time', async () => {
  const silent = Object.assign(new Error('connect ETIMEDOUT'), { code: 'ETIMEDOUT', syscall: 'connect' });
  const cause = Object.assign(new AggregateError([silent, silent]), { code: 'ETIMEDOUT' });
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new TypeError('fetch failed', { cause }));
  await expect(exchange('https://gateway.test', {}, 10_000)).rejects.toMatchObject({
    isUntaken: true,
    isTimeout: false,
  });
});
