type Answers<Questions extends readonly (() => unknown)[]> = {
  -readonly [K in keyof Questions]: Awaited<ReturnType<Questions[K]>>;
};

/**
 * Runs independent queries at once, since the database can be far away. If several fail, the error of the first in the
 * list is thrown: so put the permission check first.
 */
export async function together<Questions extends readonly (() => unknown)[]>(...questions: Questions) {
  const outcomes = await Promise.allSettled(questions.map(async ask => ask()));
  const refusal = outcomes.find(({ status }) => status === 'rejected');
  if (refusal) throw (refusal as PromiseRejectedResult).reason;
  return outcomes.map(outcome => (outcome as PromiseFulfilledResult<unknown>).value) as Answers<Questions>;
}
