import { expect, test } from 'vitest';
import { together } from './together.ts';

test('of several refusals the first in the list is told, also when it comes last or the others at once', async () => {
  const missingRight = () => new Promise((_, reject) => setTimeout(reject, 5, 'the right'));
  const refuse = (reason: string) => () => {
    throw reason;
  };
  await expect(together(missingRight, refuse('the value'), () => 1)).rejects.toBe('the right');
  expect(
    await together(
      async () => 1,
      () => 'two',
    ),
  ).toEqual([1, 'two']);
});
