import { expect, test } from 'vitest';
import { createBridge, unwrap } from './bridge.ts';
import { pack, unpack } from './wire.ts';

test('plain data arrives as it was sent, instants and byte arrays too', () => {
  const value = {
    at: new Date('2026-02-01T08:30:00.123Z'),
    photo: new Uint8Array([0, 1, 255]),
    rows: [
      { name: 'منى', fee: null, tags: [] },
      { name: '\u0001d5', active: false, second: new Uint8Array([7]) },
    ],
  };
  expect(unpack(pack(value))).toEqual(value);
});

test('arguments are packed by the rule of their method', async () => {
  const api = createBridge(async (name, value) => [name, value]);
  expect(await api.shell.openExternal('https://a.example')).toEqual([
    'shell.openExternal',
    { url: 'https://a.example' },
  ]);
  expect(await api.auth.getSession()).toEqual(['auth.getSession', undefined]);
});

test('an error reply fails the call with a plain record', () => {
  const failure = (reply: object) => {
    try {
      return { resolved: unwrap(reply) };
    } catch (error) {
      return error;
    }
  };
  expect(failure({ __error: true, message: '' })).toEqual({ message: 'Unknown error', name: 'Error' });
  expect(
    failure({ __error: true, message: 'Full', code: 'GROUP_FULL', name: 'Error', details: { seats: 0 } }),
  ).toEqual({
    message: 'Full',
    code: 'GROUP_FULL',
    name: 'Error',
    details: { seats: 0 },
  });
  expect([false, 0, null, []].map(unwrap)).toEqual([false, 0, null, []]);
});
