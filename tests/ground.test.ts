import { afterAll, beforeAll, expect, test } from 'vitest';
import { startGround } from './support/ground.ts';
import type { Host } from './support/host.ts';

let ground: Awaited<ReturnType<typeof startGround>>;
let host: Host;
beforeAll(async () => {
  ground = await startGround();
  host = await ground.startHost();
});
afterAll(() => ground.stop());

test('a user signs in over the real host', async () => {
  const { user } = await host.signIn('owner@alpha.test');
  expect(user).toMatchObject({ email: 'owner@alpha.test', role: 'super_admin' });
});
