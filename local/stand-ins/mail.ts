import { writeFile } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import { SMTPServer } from 'smtp-server';
import { createCertificate } from './certificate.ts';
import { createFaults, IDLE_TIMEOUT_MS, USUAL_LIMIT } from './faults.ts';
import type { StandInOptions } from './index.ts';
import { listen } from './listen.ts';

export interface Message {
  from: string;
  to: string;
  subject: string;
  text: string;
  html: string;
  date?: Date;
  /** The connection was upgraded with STARTTLS. */
  secure: boolean;
}

/** All logins, all recipients, or one address. */
type Refused = 'login' | 'recipients' | `${string}@${string}`;

/** Accepts every login, and keeps the messages instead of delivering them. */
export async function startMail({ folder, print, fault }: StandInOptions) {
  const messages: Message[] = [];
  const faults = createFaults(fault);
  const hanging = new Set<string>();
  /** Keyed by the client's port. */
  const lines = new Map<number | undefined, Socket>();
  let refused: Refused | null = null;
  let refusal: string | undefined;
  const refuseWith = (usual: string) => {
    const [, responseCode, text] = /^(\d{3}) (.+)$/.exec(refusal ?? '') ?? [];
    return Object.assign(new Error(text ?? usual), responseCode && { responseCode: Number(responseCode) });
  };
  const logins: string[] = [];
  const certificate = createCertificate();
  const certificateFile = join(folder, 'mail-certificate.pem');
  await writeFile(certificateFile, certificate.cert);

  const smtp = new SMTPServer({
    ...certificate,
    authOptional: true,
    allowInsecureAuth: true,
    disableReverseLookup: true,
    maxClients: USUAL_LIMIT,
    closeTimeout: 1,
    onAuth({ username = '' }, _session, done) {
      if (refused === 'login') return done(refuseWith('Invalid username or password'));
      logins.push(username);
      done(null, { user: username });
    },
    onRcptTo({ address }, session, done) {
      const isRefused = refused === 'recipients' || refused === address;
      if (isRefused) return done(refuseWith('Mailbox unavailable'));
      switch (faults.next()) {
        case 'refuses':
          return done(Object.assign(new Error('Too many messages, try again later'), { responseCode: 450 }));
        case 'resets':
          return lines.get(session.remotePort)?.resetAndDestroy();
        case 'hangs':
          hanging.add(session.id);
      }
      done();
    },
    async onData(stream, session, done) {
      const { envelope, secure } = session;
      const { simpleParser } = await import('mailparser');
      const { from, subject = '', text = '', html, date } = await simpleParser(stream);
      const to = envelope.rcptTo.map(recipient => recipient.address).join(', ');
      messages.push({ from: from?.text ?? '', to, subject, text, html: html || '', date, secure });
      print?.(`Mail to ${to}: ${subject}\n${text}`);
      if (hanging.delete(session.id)) {
        setTimeout(() => lines.get(session.remotePort)?.destroy(), IDLE_TIMEOUT_MS);
      } else done();
    },
  });
  smtp.on('error', () => {}); // clients may drop the connection
  smtp.server.on('connection', (line: Socket) => lines.set(line.remotePort, line));
  const port = await listen(smtp.server);

  /** Ends the connections, as servers do with idle ones. */
  function hangUp() {
    for (const line of lines.values()) line.end();
  }

  return {
    /** Without TLS, because the other stand-ins don't trust the certificate. */
    url: `smtp://127.0.0.1:${port}?ignoreTLS=true`,
    port,
    messages,
    /** The username of each that was accepted. */
    logins,
    hangUp,
    /** With null it accepts everything. The reply begins with its code. */
    refuse(what: Refused | null, reply?: string) {
      refused = what;
      refusal = reply;
      if (what === 'login') hangUp(); // whoever is signed in already has to do so again
    },
    behave: faults.behave,
    /** Refuses further connections for now. */
    limit(connections = USUAL_LIMIT) {
      smtp.options.maxClients = connections;
    },
    // The host checks certificates as usual, and trusts this one too.
    settings: { NODE_EXTRA_CA_CERTS: certificateFile },
    records: {
      default: {
        smtpEnabled: true,
        smtpHost: '127.0.0.1',
        smtpPort: port,
        smtpSecure: 'tls',
        smtpUsername: 'info@centre.test',
        smtpPassword: 'any-password',
      },
    },
    stop: () => smtp.close(),
  };
}
