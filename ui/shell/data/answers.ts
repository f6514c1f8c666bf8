import type { CallFailure } from '../../../host/bridge.ts';

/**
 * Makes a call that the host refuses until the user has said what only he knows, and repeats it with each of his answers.
 * `ask` puts the question that belongs to a refusal, if there is one. If he answers nothing, the call isn't repeated, and
 * this returns false.
 */
export async function withAnswers<A extends object, R>(
  call: (answers: A) => Promise<R>,
  answers: A,
  ask: (refusal: CallFailure) => Promise<A | undefined> | undefined,
): Promise<R | false> {
  try {
    return await call(answers);
  } catch (refusal) {
    const question = ask(refusal as CallFailure);
    if (!question) throw refusal;
    const answer = await question;
    return answer ? withAnswers(call, { ...answers, ...answer }, ask) : false;
  }
}
