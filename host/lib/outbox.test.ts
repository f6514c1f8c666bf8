import { expect, test, vi } from 'vitest';
import { type FailureFlags, Outbox, type Round } from './outbox.ts';

/** Minutes pass in a second. */
vi.mock('node:timers/promises', async importOriginal => {
  const { setTimeout } = await importOriginal<typeof import('node:timers/promises')>();
  return { setTimeout: (ms: number, ...rest: []) => setTimeout(ms / 100, ...rest) };
});

/** What attempts took that only seem to take long. */
let passedMs = 0;
const time = performance.now.bind(performance);
vi.spyOn(performance, 'now').mockImplementation(() => time() + passedMs);

interface Failure extends FailureFlags {
  /** How long the attempt took. */
  afterMs?: number;
}

function startOutbox() {
  const outbox = new Outbox();
  const sent: string[] = [];
  const roundOf = (holds = async () => true): Round => ({ holds });
  const send = (name: string, round?: Round, ...failures: Failure[]) =>
    outbox
      .carry(
        async () => {},
        async () => {
          sent.push(name);
          const failure = failures.shift();
          passedMs += failure?.afterMs ?? 0;
          if (failure) throw Object.assign(new Error(name), failure);
          return 'sent';
        },
        round,
      )
      .catch(error => error.message);
  return { sent, send, roundOf };
}

const LATER: FailureFlags = { isUntaken: true, isBusy: true };
const AWAY: FailureFlags = { isUntaken: true };
const SILENT_LINE: Failure = { ...AWAY, afterMs: 15_000 };

test('rounds take turns, single messages go before them, and what is refused for now comes again', async () => {
  const { sent, send, roundOf } = startOutbox();
  const [first, second, awaited] = [roundOf(), roundOf(), { ...roundOf(), isAwaited: true }];
  await Promise.all([
    send('a1', first, LATER),
    ...['a2', 'a3', 'a4'].map(name => send(name, first)),
    ...['b1', 'b2'].map(name => send(name, second)),
    ...['link1', 'link2'].map(name => send(name, awaited)),
    send('code', undefined, LATER),
  ]);
  expect(sent.join(' ')).toBe('a1 code link1 code link2 a2 b1 a3 b2 a4 a1');
});

test('an outage fails all waiting rounds without trying each message, and no later one', async () => {
  const { sent, send, roundOf } = startOutbox();
  const SILENCE = { isTimeout: true };
  const round = roundOf();
  const silent = [
    send('silence', round, SILENCE),
    send('answer', round),
    send('silence', round, SILENCE),
    send('outage', round, SILENCE),
    send('not tried', round),
  ];
  expect(await Promise.all(silent)).toEqual(['silence', 'sent', 'silence', 'outage', 'outage']);
  const refused = [
    send('login', roundOf(), { isOutage: true }),
    ...[roundOf(), roundOf()].map(other => send('not tried', other)),
  ];
  expect(await Promise.all(refused)).toEqual(['login', 'login', 'login']);
  expect(await send('later round', roundOf())).toBe('sent');
  expect(sent).not.toContain('not tried');
});

test.each([
  ['refuses messages for a minute', 18, LATER, 'sent'],
  ['refuses messages for ever', 100, LATER, 'message'],
  ['is away for some seconds', 5, AWAY, 'sent'],
  ['is away for a minute', 18, AWAY, 'message'],
  ['gets no connection for half a minute', 2, SILENT_LINE, 'sent'],
  ['gets no connection for a minute', 4, SILENT_LINE, 'message'],
])('a service that %s', async (_, times, failure, outcome) => {
  const { sent, send, roundOf } = startOutbox();
  const failures = Array.from({ length: times }, () => failure);
  expect(await send('message', roundOf(), ...failures)).toBe(outcome);
  expect(sent.length).toBeLessThan(80);
});

test('a round that is called off ends at once, although others are waiting', async () => {
  const { sent, send, roundOf } = startOutbox();
  const undone = roundOf(async () => false);
  const other = roundOf();
  const ended: string[] = [];
  await Promise.all(
    [send('a1', other), send('x1', undone), send('x2', undone), send('a2', other), send('a3', other)].map(
      async answer => ended.push(await answer),
    ),
  );
  expect(ended).toEqual(['sent', 'No longer so', 'No longer so', 'sent', 'sent']);
  expect(sent).toEqual(['a1', 'a2', 'a3']);
});

test('a single message goes beside a service that leaves another without an answer', async () => {
  const outbox = new Outbox();
  const silence = Promise.withResolvers<string>();
  const account = async () => {};
  const silent = outbox.carry(account, () => silence.promise);
  expect(await outbox.carry(account, async () => 'the code')).toBe('the code');
  silence.resolve('late');
  expect(await silent).toBe('late');
  expect(await outbox.carry(account, async () => 'the next')).toBe('the next');
});

test('a single message fails at once if there is no connection', async () => {
  const { sent, send } = startOutbox();
  expect(await send('code', undefined, { isUntaken: true })).toBe('code');
  expect(sent).toEqual(['code']);
});
