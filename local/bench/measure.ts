import type { Ground } from '../../tests/support/ground.ts';

/** Returns lines with the figures beside their aims. */
export type Measure = (ground: Ground) => Promise<string[]>;

/** Signed in as the owner, and connected to the database without the relay, which would slow it down. */
export async function startNearHost(ground: Ground, env: Record<string, string> = {}) {
  const host = await ground.startHost({ env: { DATABASE_URL: ground.database.url, ...env } });
  await host.signIn('owner@alpha.test');
  return host;
}

/** Runs `work` as many times before, without counting: code is slow until it is compiled. */
export async function median(times: number, work: () => Promise<unknown>) {
  const taken: number[] = [];
  for (let i = 0; i < times * 2; i++) taken.push(await time(work));
  return middle(taken.slice(times));
}

export async function time(work: () => Promise<unknown>) {
  const start = performance.now();
  await work();
  return rounded(performance.now() - start);
}

export const middle = (values: number[]) => rounded(values.sort((a, b) => a - b)[values.length >> 1] ?? 0);

const rounded = (value: number) => Number(value.toPrecision(3));
