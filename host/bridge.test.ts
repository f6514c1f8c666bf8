import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { connect, createBridge, unwrap } from './bridge.ts';
import { packArguments } from './packing.ts';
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

test('a record that rows share travels once, and each row gets its own one back', () => {
  const teacher = { name: 'هبة', photo: new Uint8Array([1]) };
  const groups = [
    { name: 'physics', teacher },
    { name: 'algebra', teacher },
  ];
  const rows = [0, 1, 1, 0].map(i => ({ seats: [{ i }], group: groups[i], note: '\u0001r0' }));
  expect(unpack(pack(rows))).toEqual(rows);
  expect(new TextDecoder().decode(pack(rows) as Uint8Array).match(/physics|هبة/g)).toHaveLength(2);
});

test('a long list names its fields once, and arrives the same with an odd row in it', () => {
  const group = { name: 'physics' };
  const rows = Array.from({ length: 200 }, (_, i) => ({ at: new Date(i), fee: null, seats: [{ i }], group }));
  const value = { rows, last: group, texts: ['\u0001t', ['fee'], [1]] };
  expect(unpack(pack(value))).toStrictEqual(value);
  expect((pack(rows) as string).match(/"seats"|physics/g)).toHaveLength(2);

  for (const odd of [null, 'text', { at: 1 }, { ...rows[0], more: 1 }, { ...rows[0], fee: undefined }])
    expect(unpack(pack([...rows, odd]))).toEqual([...rows, odd]);
});

test.each([new Map([[1, 2]]), new Set([1]), new ArrayBuffer(1), new Uint16Array(1), Promise.resolve()])(
  'what would arrive empty or changed is refused: %o',
  value => expect(() => pack({ rows: [{ value }] })).toThrow('plain data only'),
);

test.each<[group: string, method: string, args: unknown[], sent: unknown]>([
  ['groups', 'get', [], undefined],
  ['groups', 'list', [null], {}],
  ['groups', 'list', [{ branchId: 'b' }], { branchId: 'b' }],
  ['subjects', 'update', ['s', { name: 'Math' }], { id: 's', patch: { name: 'Math' } }],
  ['users', 'setBranch', ['u', null], { id: 'u', branchId: null }],
  ['students', 'delete', ['s', { force: false }], 's'],
  ['students', 'delete', ['s', { force: true }], { id: 's', force: true }],
])('%s.%s packs %j', (group, method, args, sent) => {
  expect(packArguments(group, method, args)).toStrictEqual(sent);
});

test('the last packed arguments may be left out where the handler can do without them', async () => {
  const api = createBridge(async (name, value) => [name, value]);
  expect(await api.auth.forgetPassword('a@b.test')).toEqual(['auth.forgetPassword', { email: 'a@b.test' }]);
  // @ts-expect-error: the handler needs the patch
  await api.semesters.update('id');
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

test('a lost channel fails the calls under way, repeats none, and comes back for calls and events', async () => {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  await once(server, 'listening');
  const [keys, asked, events]: [unknown[], string[], unknown[]] = [[], [], []];
  server.on('connection', (channel, request) => {
    keys.push(request.headers['sec-websocket-protocol']?.split(/, ?/)[1]);
    channel.send(pack({ event: 'key', payload: 'lasting' }));
    channel.send(pack({ event: 'opened', payload: keys.length }));
    channel.on('message', data => {
      const { id, name } = unpack(String(data)) as { id: number; name: string };
      asked.push(name);
      if (name === 'sleep') channel.close();
      else channel.send(pack({ id, reply: 'done' }));
    });
  });
  const connection = connect(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`, 'once');
  onTestFinished(() => {
    connection.close();
    server.close();
  });
  connection.on('opened', count => events.push(count));

  await expect(connection.request('sleep', null)).rejects.toMatchObject({ code: 'OUTCOME_UNKNOWN' });
  expect(await connection.request('save', null)).toBe('done');
  await expect(connection.request('sleep', null)).rejects.toMatchObject({ code: 'OUTCOME_UNKNOWN' });
  await expect.poll(() => events).toEqual([1, 2, 3]);
  expect(asked).toEqual(['sleep', 'save', 'sleep']);
  expect(keys).toEqual(['once', 'lasting', 'lasting']);
});
