/*
 * Runs one real host through a refused connection, an unhandled rejection and a slow boot, and
 * each time asks for the session to show that it still answers. The tests share that host: the
 * first two expect no user, so the one that signs in comes last.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { startCentre } from '../tests/support/centre.ts';
import { connectTo, ownSystem } from '../tests/support/host.ts';

const { host, api, ground } = await startCentre({ user: null });

test('a stranger who is refused a channel and resets the line does not end the host', async () => {
  // Half-open, so that this side stays open after the host ends the connection with its 403, and
  // there is still something to reset.
  const stranger = connect({
    port: Number(new URL(host.origin).port),
    host: '127.0.0.1',
    allowHalfOpen: true,
  });
  stranger.write('GET / HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  expect(String(await once(stranger, 'data'))).toContain('403');
  await once(stranger.resetAndDestroy(), 'close');
  await api.auth.getSession(); // the host may not have noticed the reset yet
  expect(await api.auth.getSession()).toEqual({ user: null });
});

test('a promise that rejects unheard is logged, and the host goes on', async () => {
  // Preloaded into the host through `NODE_OPTIONS`, this rejects on each message from the parent
  // process, and nothing handles the promise.
  const mishap = encodeURIComponent(`process.on('message', () => Promise.reject(new Error('No mail')))`);
  const { NODE_OPTIONS } = ownSystem(host.userData);
  await host.restart({ env: { NODE_OPTIONS: `${NODE_OPTIONS} --import data:text/javascript,${mishap}` } });
  await host.setClockOffset(0); // any message will do
  await expect.poll(() => host.log).toContain('[unhandled] Error: No mail');
  expect(await api.auth.getSession()).toEqual({ user: null });
});

test('a page that loads during the boot step is answered with the session that it restores', async () => {
  await host.signIn('owner@alpha.test');
  await host.stop();
  // Holds up the boot step while the page is already served. The session is therefore requested
  // before calls are answered, and its promise is awaited only after the database resumes.
  ground.database.pause();
  const started = host.restart();
  await expect.poll(async () => (await fetch(host.origin)).ok).toBe(true);
  const early = connectTo(host.pageUrl);
  const session = early.api.auth.getSession();
  ground.database.delay(50);
  ground.database.resume();

  expect(await session).toMatchObject({ user: { email: 'owner@alpha.test' } });
  early.connection.close();
  await started;
});
