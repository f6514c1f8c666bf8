import { isDeepStrictEqual } from 'node:util';
import { expect } from 'vitest';
import type { Random } from '../../local/sample/random.ts';

/** An action of a user. */
export interface Step<Model> {
  name: string;
  take: () => Promise<unknown>;
  /** Does the same to the model. `answer` is the result of `take`. Returns false if the action must be refused. */
  reckon: (model: Model, answer: any) => unknown;
}

/** Makes a random step of one kind, for one of the two desks. Undefined if none is possible now. */
export type Draw<Model, Desk> = (model: Model, desk: Desk) => Step<Model> | undefined;

interface Game<Model, Desk> {
  random: Random;
  desks: [Desk, Desk];
  /** The kinds of steps. Those with a greater weight occur more often. */
  dice: [weight: number, draw: Draw<Model, Desk>][];
  steps: number;
  /** What the application shows. */
  look: (model: Model, desk: Desk) => Promise<unknown>;
  /** What it should show. */
  tell: (model: Model) => unknown;
}

/** Errors if the other desk changed the same thing at the same time. Users then try again, and so does the test. */
const CLASHES = ['23503', '23505', 'STUDENT_IDENTITY_TAKEN', 'STOCK_TAKEN', 'STOCK_CHANGED'];

/**
 * Takes random steps, and compares the application with the model after each. Sometimes both desks act at the same
 * time: then the result must be the same as if one had acted after the other, in either order.
 */
export async function play<Model, Desk>(model: Model, game: Game<Model, Desk>) {
  const { random, desks, dice, steps, look, tell } = game;
  const sides = dice.flatMap(([weight, draw]) => Array<typeof draw>(weight).fill(draw));
  const story: string[] = [];
  let now = model;
  while (story.length < steps) {
    const [acting, watching] = [random.chance(0.3) ? desks : [random.pick(desks)], random.pick(desks)];
    const taken = acting.flatMap(desk => random.pick(sides)(now, desk) ?? []);
    if (!taken.length) continue;
    const outcomes = await takeAtOnce(taken);
    const answers = outcomes.map(one => (one.status === 'fulfilled' ? 'done' : one.reason.message));
    story.push(taken.map(({ name }, i) => `${name}: ${answers[i]}`).join(', and at once '));

    const turns = taken.map((step, i) => ({ step, outcome: outcomes[i] as Outcome }));
    const orders = taken.length > 1 ? [turns, turns.toReversed()] : [turns];
    const views = await Promise.all(orders.map(order => compare(now, order, { look, tell }, watching)));
    const view = views.find(({ seen, reckoned }) => isDeepStrictEqual(seen, reckoned)) ?? views[0];
    expect(view?.seen, story.join('\n')).toEqual(view?.reckoned);
    now = view?.after as Model;
  }
}

type Outcome = PromiseSettledResult<unknown>;

async function takeAtOnce<Model>(steps: Step<Model>[]) {
  const outcomes = await Promise.allSettled(steps.map(({ take }) => take()));
  for (const [i, outcome] of outcomes.entries()) {
    const clashed = outcome.status === 'rejected' && CLASHES.includes(outcome.reason.code);
    if (steps.length > 1 && clashed) [outcomes[i] = outcome] = await Promise.allSettled([steps[i]?.take()]);
  }
  return outcomes;
}

async function compare<Model, Desk>(
  before: Model,
  turns: { step: Step<Model>; outcome: Outcome }[],
  { look, tell }: Pick<Game<Model, Desk>, 'look' | 'tell'>,
  desk: Desk,
) {
  const after = structuredClone(before);
  const allowed = turns.map(
    ({ step, outcome }) =>
      step.reckon(after, outcome.status === 'fulfilled' ? outcome.value : undefined) !== false,
  );
  const done = turns.map(({ outcome }) => outcome.status === 'fulfilled');
  if (!isDeepStrictEqual(done, allowed)) return { after, seen: { done }, reckoned: { done: allowed } };
  return { after, seen: await look(after, desk), reckoned: tell(after) };
}
