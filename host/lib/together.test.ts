import { expect, test } from 'vitest';
import { together } from './together.ts';

test('throws the error of the first failed query in the list, even if others fail earlier', async () => {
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
