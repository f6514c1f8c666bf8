import { expect, test } from 'vitest';
import { Draft } from './draft.ts';

const STORED = { name: 'a', seats: 8, price: 5 };

test('what was typed stays when the rest follows the store, and restored it is no change', () => {
  const draft = new Draft(STORED);
  draft.change({ seats: 9 });
  draft.follow({ name: 'b', seats: 10, price: 5 });
  expect(draft.values).toEqual({ name: 'b', seats: 9, price: 5 });
  draft.change({ seats: 8 });
  expect(draft.isChanged).toBe(false);
  draft.follow({ name: 'b', seats: 10, price: 5 });
  expect(draft.values.seats).toBe(10);
});

test('a save sends what was changed, also what a failed one may have stored', async () => {
  const draft = new Draft(STORED);
  const sent: object[] = [];
  const save = async (_: object, changes: object) => void sent.push(changes);
  draft.change({ seats: 9 });
  await draft.store(() => Promise.reject(new Error('lost')), {}).catch(() => {});
  draft.change({ seats: 8, price: 6 });
  await draft.store(save, {});
  expect(sent).toEqual([{ seats: 8, price: 6 }]);
  expect(draft.isChanged).toBe(false);
});
