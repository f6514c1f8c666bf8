/*
 * Checks what a `Draft` shows after reloads and what its saves send. Three tests trace fixed
 * cases; the last plays random steps against a simulated store, then saves until nothing is
 * unsaved and compares both sides.
 */
import { expect, test, vi } from 'vitest';
import { createRandom } from '../../../local/sample/random.ts';
import { Draft } from './draft.ts';

const STORED = { name: 'a', seats: 8, price: 5 };

test('typed values stay when others are reloaded, and a restored value counts as unchanged', () => {
  const draft = new Draft(STORED);
  draft.change({ seats: 9 });
  draft.follow({ name: 'b', seats: 10, price: 5 });
  expect(draft.values).toEqual({ name: 'b', seats: 9, price: 5 });
  // The reload kept 8 as the base of `seats`, since 9 was typed over it. So 8 counts as unchanged
  // although 10 is stored, and the next reload may show 10.
  draft.change({ seats: 8 });
  expect(draft.isChanged).toBe(false);
  draft.follow({ name: 'b', seats: 10, price: 5 });
  expect(draft.values.seats).toBe(10);
});

test('a save sends changed fields, and those that a failed save may have stored', async () => {
  const draft = new Draft(STORED);
  const sent: object[] = [];
  const save = async (_: object, changes: object) => void sent.push(changes);
  draft.change({ seats: 9 });
  await draft.store(() => Promise.reject(new Error('lost')), {}).catch(() => {});
  // 8 equals the base again, but the failed save may have stored 9, so `seats` must be sent too.
  draft.change({ seats: 8, price: 6 });
  await draft.store(save, {});
  expect(sent).toEqual([{ seats: 8, price: 6 }]);
  expect(draft.isChanged).toBe(false);
});

test('a save waits for the stored record, and loads it again if that has failed', async () => {
  const draft = new Draft(STORED);
  const sent: object[] = [];
  const save = async (record: object) => void sent.push(record);
  const stored = vi.fn(async () => ({ ...STORED, name: 'b', price: 7 }));
  stored.mockRejectedValueOnce(new Error('lost'));
  draft.load = async () => draft.follow(await stored());
  draft.change({ seats: 9 });
  await expect(draft.store(save, {})).rejects.toThrow('lost');
  expect(sent).toEqual([]);
  const storing = draft.store(save, {});
  // The save still waits for the load and has taken no values, so what is typed by now will be
  // included.
  expect(draft.isOnItsWay).toBe(true);
  await storing;
  draft.change({ price: 8 });
  await draft.store(save, {});
  expect(sent).toEqual([
    { name: 'b', seats: 9, price: 7 },
    { name: 'b', seats: 9, price: 8 },
  ]);
});

/** A user and a colleague edit one field, on a connection that loses saves or their answers. */
test('typed, saved, reloaded, failed and changed by a colleague in any order, nothing typed is lost and nothing old comes back', async () => {
  for (let seed = 1; seed <= 2000; seed++) {
    const random = createRandom(`${seed}`);
    const stored = { name: 'a' };
    // The draft gets copies, because `stored` is changed in place and would otherwise change the
    // draft's base with it.
    const draft = new Draft({ ...stored });
    const steps: string[] = [];
    let typed: string | undefined;
    /** A colleague's value that the user hadn't seen when typing last: then either value may be the final one. */
    let colleagues: string | undefined;
    let isSeen = true;
    let saving:
      | { changes: Partial<typeof stored>; answer: PromiseWithResolvers<void>; done: Promise<unknown> }
      | undefined;

    const save = () => {
      const answer = Promise.withResolvers<void>();
      let changes = {};
      const send = (_: object, sent: object) => {
        changes = sent;
        return answer.promise;
      };
      const done = draft.store(send, {}).catch(() => {});
      // Without a `load`, `store` calls `send` before it returns, so `changes` is already filled
      // here.
      saving = { changes, answer, done };
    };
    // `arrives` without `isTold` is a save that was stored but looks failed to the draft.
    const end = async (arrives: boolean, isTold: boolean) => {
      if (!saving) return;
      if (arrives) Object.assign(stored, saving.changes);
      if (arrives && isTold) saving.answer.resolve();
      else saving.answer.reject(new Error('lost'));
      await saving.done;
      saving = undefined;
    };
    const acts = {
      types() {
        typed = random.pick([...'abc']);
        // Typing over a colleague's value that was shown settles the conflict: from then on the
        // typed one must win.
        if (isSeen) colleagues = undefined;
        draft.change({ name: typed });
      },
      saves: () => void (!saving && draft.isChanged && save()),
      // Stores while the answer is still open, so a reload can bring the sent value before the
      // save ends.
      arrives: () => void (saving && Object.assign(stored, saving.changes)),
      answered: () => end(true, true),
      unanswered: () => end(true, false),
      lost: () => end(false, false),
      reloads() {
        draft.follow({ ...stored });
        isSeen ||= draft.values.name === stored.name;
      },
      colleague() {
        colleagues = stored.name = random.pick([...'xyz']);
        isSeen = false;
      },
    };
    for (let step = 0; step < 15; step++) {
      const act = random.pick(Object.keys(acts) as (keyof typeof acts)[]);
      steps.push(act);
      await acts[act]();
      if (act === 'types') steps.push(typed ?? '');
    }
    await end(true, true);
    // The save that just ended may have carried older values than those typed since.
    while (draft.isChanged) {
      save();
      await end(true, true);
    }
    draft.follow({ ...stored });
    const how = `${seed}: ${steps.join(' ')}`;
    expect(draft.values, how).toEqual(stored);
    // Typed names come from `abc` and a colleague's from `xyz`, so the final name tells whose it
    // is. If no unseen change is noted, `colleagues` is undefined and only the last typed name
    // passes.
    if (typed) expect([typed, colleagues], how).toContain(stored.name);
  }
});
