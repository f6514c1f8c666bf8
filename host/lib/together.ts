type Answers<Questions extends readonly (() => unknown)[]> = {
  -readonly [K in keyof Questions]: Awaited<ReturnType<Questions[K]>>;
};

/**
 * Asks independent questions side by side: on a distant database each one after the other is felt. They go out in
 * this order, and of several refusals the first in the list is told. So the right to all of it stands first.
 */
export async function together<Questions extends readonly (() => unknown)[]>(...questions: Questions) {
  const outcomes = await Promise.allSettled(questions.map(async ask => ask()));
  const refusal = outcomes.find(({ status }) => status === 'rejected');
  if (refusal) throw (refusal as PromiseRejectedResult).reason;
  return outcomes.map(outcome => (outcome as PromiseFulfilledResult<unknown>).value) as Answers<Questions>;
}
