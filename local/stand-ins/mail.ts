import { SMTPServer } from 'smtp-server';
import { listen } from './listen.ts';

export interface Message {
  from: string;
  to: string;
  subject: string;
  text: string;
  html: string;
}

/** A mail server that accepts every login and keeps what it gets instead of delivering it. */
export async function startMail(onMessage?: (message: Message) => void) {
  const messages: Message[] = [];
  const smtp = new SMTPServer({
    authOptional: true,
    allowInsecureAuth: true,
    disabledCommands: ['STARTTLS'],
    onAuth: ({ username }, _session, done) => done(null, { user: username }),
    async onData(stream, { envelope }, done) {
      const { simpleParser } = await import('mailparser');
      const { from, subject = '', text = '', html } = await simpleParser(stream);
      const to = envelope.rcptTo.map(recipient => recipient.address).join(', ');
      const message = { from: from?.text ?? '', to, subject, text, html: html || '' };
      messages.push(message);
      onMessage?.(message);
      done();
    },
  });
  smtp.on('error', () => {}); // a client that hangs up is no matter of ours
  const port = await listen(smtp.server);
  return { url: `smtp://127.0.0.1:${port}`, port, messages, stop: () => smtp.close() };
}
