import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { SMTPServer } from 'smtp-server';
import { createCertificate } from './certificate.ts';
import type { Place } from './index.ts';
import { listen } from './listen.ts';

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
export async function startMail({ folder, print }: Place) {
  const messages: Message[] = [];
  let refused: Refused | null = null;
  const certificate = createCertificate();
  const certificateFile = join(folder, 'mail-certificate.pem');
  await writeFile(certificateFile, certificate.cert);

  const smtp = new SMTPServer({
    ...certificate,
    authOptional: true,
    allowInsecureAuth: true,
    disableReverseLookup: true,
    closeTimeout: 1,
    onAuth: ({ username }, _session, done) =>
      refused === 'login' ? done(new Error('Invalid username or password')) : done(null, { user: username }),
    onRcptTo: ({ address }, _session, done) =>
      done(refused === 'recipients' || refused === address ? new Error('Mailbox unavailable') : null),
    async onData(stream, { envelope, secure }, done) {
      const { simpleParser } = await import('mailparser');
      const { from, subject = '', text = '', html } = await simpleParser(stream);
      const to = envelope.rcptTo.map(recipient => recipient.address).join(', ');
      messages.push({ from: from?.text ?? '', to, subject, text, html: html || '', secure });
      print?.(`Mail to ${to}: ${subject}\n${text}`);
      done();
    },
  });
  smtp.on('error', () => {}); // a client that hangs up is no matter of ours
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
