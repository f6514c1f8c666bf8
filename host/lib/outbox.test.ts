import { expect, test } from 'vitest';
import { type FailureFlags, Outbox } from './outbox.ts';

function startOutbox() {
  const outbox = new Outbox();
  const sent: string[] = [];
  let key = 'any server';
  const roundOf = () => ({ startedAt: performance.now(), holds: async () => true });
  const send = (name: string, round?: ReturnType<typeof roundOf>, ...failures: FailureFlags[]) =>
    outbox.carry(
      async () => ({ key }),
      async () => {
        sent.push(name);
        const failure = failures.shift();
        if (failure) throw Object.assign(new Error(name), failure);
        return 'sent';
      },
      round,
    );
  const tryToSend = (...args: Parameters<typeof send>) => send(...args).catch(error => error.message);
  function changeSettings() {
    key = 'another server';
  }
  return { sent, send: tryToSend, roundOf, changeSettings };
}

test('rounds take turns, single messages go before them, and what is refused for now comes again', async () => {
  const { sent, send, roundOf } = startOutbox();
  const [first, second] = [roundOf(), roundOf()];
  await Promise.all([
    send('a1', first, { isUntaken: true }),
    ...['a2', 'a3', 'a4'].map(name => send(name, first)),
    ...['b1', 'b2'].map(name => send(name, second)),
    send('code', undefined, { isUntaken: true, isBusy: true }),
  ]);
  expect(sent.join(' ')).toBe('a1 code a2 b1 a3 code b2 a4 a1');
});

test('an outage costs the rounds that met it no more time, and ends with them or when the settings change', async () => {
  const { sent, send, roundOf, changeSettings } = startOutbox();
  const round = roundOf();
  await send('silence', round, { isTimeout: true });
  await send('answer', round);
  await send('silence', round, { isTimeout: true });
  await send('outage', round, { isTimeout: true });
  expect(await send('not tried', round)).toBe('outage');
  expect(await send('later round', roundOf(), { isOutage: true })).toBe('later round');
  expect(await send('not tried', round)).toBe('later round');
  changeSettings();
  expect(await send('elsewhere', round)).toBe('sent');
  expect(sent).not.toContain('not tried');
});

test('a single message goes beside a service that leaves another without an answer', async () => {
  const outbox = new Outbox();
  const silence = Promise.withResolvers<string>();
  const account = async () => ({ key: 'any server' });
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
