import type { Ground } from '../../tests/support/ground.ts';

/** Gets a ground of its own; answers its figures, and the lines that tell them beside their aims. */
export type Measure = (ground: Ground) => Promise<{ figures: Record<string, number>; lines: string[] }>;

/** The owner's host. It reaches the database as its peers here do: without the relay in between. */
export async function startNearHost(ground: Ground, env: Record<string, string> = {}) {
  const host = await ground.startHost({ env: { DATABASE_URL: ground.database.url, ...env } });
  await host.signIn('owner@alpha.test');
  return host;
}

/** After as many rounds that don't count: code is slow until it has been compiled. */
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
