import { writeFile } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import { SMTPServer } from 'smtp-server';
import { createCertificate } from './certificate.ts';
import type { Place } from './index.ts';
import { listen } from './listen.ts';
import { createManners, FORGOTTEN_AFTER_MS, USUAL_LIMIT } from './manners.ts';

export interface Message {
  from: string;
  to: string;
  subject: string;
  text: string;
  html: string;
  /** The connection was upgraded with STARTTLS. */
  secure: boolean;
}

/** Every login, every recipient, or one address. */
type Refused = 'login' | 'recipients' | `${string}@${string}`;

/** A mail server that accepts every login and keeps what it gets instead of delivering it. */
export async function startMail({ folder, print, manner }: Place) {
  const messages: Message[] = [];
  const manners = createManners(manner);
  const hanging = new Set<string>();
  /** By the port at their other end. */
  const lines = new Map<number | undefined, Socket>();
  let refused: Refused | null = null;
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
    onAuth: ({ username }, _session, done) =>
      refused === 'login' ? done(new Error('Invalid username or password')) : done(null, { user: username }),
    onRcptTo({ address }, session, done) {
      const isRefused = refused === 'recipients' || refused === address;
      if (isRefused) return done(new Error('Mailbox unavailable'));
      switch (manners.next()) {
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
      const { from, subject = '', text = '', html } = await simpleParser(stream);
      const to = envelope.rcptTo.map(recipient => recipient.address).join(', ');
      messages.push({ from: from?.text ?? '', to, subject, text, html: html || '', secure });
      print?.(`Mail to ${to}: ${subject}\n${text}`);
      if (hanging.delete(session.id)) {
        setTimeout(() => lines.get(session.remotePort)?.destroy(), FORGOTTEN_AFTER_MS);
      } else done();
    },
  });
  smtp.on('error', () => {}); // a client that hangs up is no matter of ours
  smtp.server.on('connection', (line: Socket) => lines.set(line.remotePort, line));
  const port = await listen(smtp.server);

  return {
    /** For the other stand-ins, which were running before there was a certificate to trust. */
    url: `smtp://127.0.0.1:${port}?ignoreTLS=true`,
    port,
    messages,
    /** With null it accepts everything again. */
    refuse(what: Refused | null) {
      refused = what;
    },
    behave: manners.behave,
    /** So many connections at a time; another is told to come back. */
    limit(connections = USUAL_LIMIT) {
      smtp.options.maxClients = connections;
    },
    // The host checks certificates as always: it is only given one more to trust.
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
