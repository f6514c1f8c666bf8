/*
 * Calls the client against a local HTTP server that answers with whatever function a test has put
 * into `reply`, which therefore has to be set before the call. The server also notes the requested
 * paths in `paths`, which tests share: one checks those of the tests before it too, and the last
 * empties the list to count its own.
 */
import { createServer, type ServerResponse } from 'node:http';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { listen } from '../../../local/stand-ins/listen.ts';
import { useTestDesktop } from '../../../tests/support/desktop.ts';
import { type ErrorReply, serializeError } from '../errors.ts';
import { attendanceDoorTokenRemote, postJson } from './client.ts';

const paths: string[] = [];
let reply: (response: ServerResponse) => void;
const service = createServer((request, response) => {
  paths.push(request.url ?? '');
  reply(response);
});

beforeAll(async () => {
  // The address ends in a slash, yet the paths expected below begin with a single one, so joining
  // them must not double it.
  vi.stubEnv('CONTROL_SERVICE_URL', `http://127.0.0.1:${await listen(service)}/`);
});
afterAll(() => service.closeAllConnections());

const send = (status: number, body: string) => (response: ServerResponse) =>
  void response.writeHead(status).end(body);

it.each([
  ['a refusal', send(409, '{"error":{"code":"USER_EXISTS","message":"Taken"}}'), 'USER_EXISTS', 'Taken'],
  ['a page of a proxy', send(502, '<h1>Bad gateway</h1>'), 'HTTP_502', '<h1>Bad gateway</h1>'],
  ['an empty failure', send(500, ''), 'HTTP_500', 'HTTP 500'],
  ['a broken line', (r: ServerResponse) => r.destroy(), undefined, 'other side closed'],
])('tells the screens of %s by its code, if the service gave one', async (_, answer, code, message) => {
  // The code and message come from the JSON, else from the status and the raw text. A broken
  // connection has no status to make a code of.
  reply = answer;
  const error = await postJson('app-signin', {}).catch(serializeError);
  expect(error).toMatchObject({ message });
  expect((error as ErrorReply).code).toBe(code);
});

it.each([
  ['silence', () => {}],
  ['half a reply', (response: ServerResponse) => response.write('{"token":')],
])('gives up on %s, without a code', async (_, answer) => {
  reply = answer;
  // 200 ms replaces the default of ten seconds. The limit covers the body too, as the half reply
  // shows.
  const error = await postJson('app-signin', {}, { timeoutMs: 200 }).catch(serializeError);
  expect(error).toMatchObject({ message: 'The operation was aborted due to timeout' });
  expect((error as ErrorReply).code).toBeUndefined();
});

it('takes an empty or foreign reply for none', async () => {
  for (const body of ['', '<html>']) {
    reply = send(200, body);
    expect(await postJson('app-signin', {})).toBeUndefined();
  }
  expect(new Set(paths)).toEqual(new Set(['/api/public/app-signin']));
});

it('asks once for the token of a door display', async () => {
  useTestDesktop();
  paths.length = 0;
  reply = send(200, '{"token":"door"}');
  expect(await attendanceDoorTokenRemote('tenant', 'session')).toBe('door');
  // Answered from the token remembered for this session, so `paths` holds one request.
  expect(await attendanceDoorTokenRemote('tenant', 'session')).toBe('door');
  expect(paths).toEqual(['/api/public/attendance-door-token']);
});
