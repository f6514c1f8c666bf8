import { isDeepStrictEqual } from 'node:util';
import { expect } from 'vitest';
import type { Random } from '../../local/sample/random.ts';

/** Something that a person does, and what the test's small model says of it. */
export interface Step<Model> {
  name: string;
  take: () => Promise<unknown>;
  /** Changes the model as the step changes the centre, with what `take` answered; false: it must be refused. */
  reckon: (model: Model, answer: any) => unknown;
}

/** Draws the next step of this kind at that desk; nothing when there is nothing to do. */
export type Draw<Model, Desk> = (model: Model, desk: Desk) => Step<Model> | undefined;

interface Game<Model, Desk> {
  random: Random;
  desks: [Desk, Desk];
  /** What people do, each with how often they do it. */
  dice: [weight: number, draw: Draw<Model, Desk>][];
  steps: number;
  /** What the application shows, and what it should show. */
  look: (model: Model, desk: Desk) => Promise<unknown>;
  tell: (model: Model) => unknown;
}

/** Refused for what the other desk did at that very moment: people press again, and then it goes by the rules. */
const CLASHES = ['23503', '23505', 'STUDENT_IDENTITY_TAKEN', 'STOCK_TAKEN', 'STOCK_CHANGED'];

/**
 * Does at random what people do, and after each step compares what the application shows with the model. Now and then
 * both desks act at once: then it must come out as if one had come after the other.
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
