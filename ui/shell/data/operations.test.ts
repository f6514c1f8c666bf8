import { build, type Rolldown } from 'vite';
import { afterAll, expect, test } from 'vitest';
import { closePages, openBrowser } from '../../../tests/support/browser.ts';
import type { Probe } from './operations.fixture.ts';

declare const probe: Probe;

const [bundle] = (await build({
  configFile: false,
  logLevel: 'error',
  define: { 'process.env.NODE_ENV': '"development"' },
  build: {
    write: false,
    lib: { entry: `${import.meta.dirname}/operations.fixture.ts`, formats: ['iife'], name: 'fixture' },
  },
})) as Rolldown.RolldownOutput[];

const browser = await openBrowser();
afterAll(closePages);

/** Opens a screen whose first call was answered with "first". Its clock stands still. */
async function openScreen() {
  const page = await browser.newPage();
  await page.route('**', route => route.fulfill({ contentType: 'text/html' }));
  await page.goto('http://screen.test'); // `about:blank` has no storage
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(3_600_000);
  await page.evaluate(bundle?.output[0].code ?? '');
  const answer = (call: number, text: string) =>
    page.evaluate(({ call, text }) => probe.calls[call]?.resolve(text), { call, text });
  const fail = (call: number, code?: string) =>
    page.evaluate(({ call, code }) => probe.calls[call]?.reject(Object.assign(new Error('down'), { code })), {
      call,
      code,
    });
  const shows = (text: string) => expect.poll(() => page.evaluate(() => probe.drawn.at(-1))).toBe(text);
  await answer(0, 'first');
  await shows('a: first');
  return { page, answer, fail, shows, drawn: () => page.evaluate(() => probe.drawn) };
}

test('data of the last question are never shown for the next one', async () => {
  const { page, answer, fail, shows, drawn } = await openScreen();
  await page.evaluate(() => ['b', 'c'].map(subject => probe.ask(subject)));
  await answer(1, 'late');
  await fail(2);
  await shows('c: down');
  expect((await drawn()).filter(text => /^[bc].*(first|late)/.test(text))).toEqual([]);
});

test('rows that are kept stand until others have come, also when that fails', async () => {
  const { page, answer, fail, shows, drawn } = await openScreen();
  await page.evaluate(() => {
    probe.keepPrevious = true;
    probe.ask('b');
  });
  await shows('b: first, loading');
  await fail(1);
  await shows('b: first, down');
  await page.evaluate(() => probe.operation.setData(text => `${text}, changed`));
  await shows('b: first, changed, down');
  await page.evaluate(() => void probe.operation.reload());
  await answer(2, 'second');
  await shows('b: second');
  expect(await drawn()).not.toContain('b: loading');
});

test('a reload leaves the data standing and ends with its answer', async () => {
  const { page, fail, shows } = await openScreen();
  const reloaded = page.evaluate(() =>
    probe.operation.reload().then(() => probe.calls.push(Promise.withResolvers())),
  );
  await shows('a: first, busy');
  expect(await page.evaluate(() => probe.calls.length)).toBe(2);
  await fail(1);
  await reloaded;
  await shows('a: first, down');
});

test('the beginning of a list stands until all of it has come, also when that fails', async () => {
  const { page, answer, fail, shows } = await openScreen();
  await page.evaluate(() => {
    Object.assign(probe, { keepPrevious: true, hasBeginning: true });
    probe.ask('b');
  });
  await shows('b: first, loading');
  await answer(1, 'ten');
  await shows('b: ten, in part, loading');
  await fail(2);
  await shows('b: ten, in part, down');
  await page.evaluate(() => void probe.operation.reload());
  await answer(3, 'all');
  await shows('b: all');
});

test('a poll after a failure asks for all of a list, and leaves the failure standing if it fails too', async () => {
  const { page, answer, fail, shows } = await openScreen();
  await page.evaluate(() => {
    probe.hasBeginning = true;
    probe.ask('b');
  });
  await fail(1);
  await shows('b: down');
  await page.clock.runFor(3000);
  await fail(2);
  await page.clock.runFor(3000);
  await shows('b: down');
  await answer(3, 'all');
  await shows('b: all');
});

test('if data are changed in place during a reload, they are loaded again', async () => {
  const { page, answer, shows, drawn } = await openScreen();
  await page.evaluate(() => {
    void probe.operation.reload();
    probe.operation.setData(text => `${text}, changed`);
  });
  await answer(1, 'stale');
  await shows('a: first, changed, busy');
  await answer(2, 'fresh');
  await shows('a: fresh');
  expect(await drawn()).not.toContain('a: stale');
});

test('polls are quiet, wait for each other and do not undo a change in place', async () => {
  const { page, answer, fail, shows, drawn } = await openScreen();
  await page.clock.runFor(9000);
  expect(await page.evaluate(() => probe.calls.length)).toBe(2);
  await fail(1);

  await page.clock.runFor(3000);
  await page.evaluate(() => probe.operation.setData(text => `${text}, changed`));
  await answer(2, 'stale');
  await shows('a: first, changed');

  await page.clock.runFor(3000);
  await answer(3, 'fresh');
  await shows('a: fresh');
  const { length } = await drawn();
  for (const call of [4, 5, 6, 7]) {
    await page.clock.runFor(3000);
    await answer(call, 'fresh');
  }
  expect((await drawn()).length).toBeLessThan(length + 2); // React may render once more for nothing
  expect((await drawn()).filter(text => /down|stale|, loading|, busy/.test(text))).toEqual([]);
});

test('a window that is left open loads again each hour and on each new day, but never under a hand', async () => {
  const { page, answer, shows } = await openScreen();
  await page.evaluate(() => {
    probe.pollMs = undefined;
    probe.ask('b');
  });
  let calls = 2;
  const expectCall = async () => {
    expect(await page.evaluate(() => probe.calls.length)).toBe(++calls);
    await answer(calls - 1, `answer ${calls}`);
    await shows(`b: answer ${calls}`);
  };
  await answer(1, 'first');
  await page.clock.runFor('59:30');
  const touches = {
    keydown: () => page.keyboard.press('a'),
    pointermove: () => page.mouse.move(5, 5),
    wheel: () => page.mouse.wheel(0, 5),
    pointerdown: () => page.mouse.down(),
  };
  for (const [type, touch] of Object.entries(touches)) {
    const heard = await page.evaluateHandle(
      type => ({
        event: new Promise(resolve => addEventListener(type, () => resolve(true), { once: true })),
      }),
      type,
    );
    await touch();
    await heard.evaluate(({ event }) => event);
    await page.clock.runFor(29_000);
  }
  expect(await page.evaluate(() => probe.calls.length)).toBe(calls);
  await page.clock.runFor(1000);
  await expectCall();
  await page.clock.runFor('59:00');
  expect(await page.evaluate(() => probe.calls.length)).toBe(calls);

  await page.clock.pauseAt(new Date(1970, 0, 2, 23, 30)); // the computer slept
  await expectCall();
  await page.clock.runFor('30:00');
  await expectCall();
});

test('without a connection, loaded data stay without an error', async () => {
  const { page, fail, shows } = await openScreen();
  await page.evaluate(() => void probe.operation.reload());
  await shows('a: first, busy');
  await fail(1, 'CONNECTION_LOST');
  await shows('a: first');
});

test('a page that can’t load without a connection says why, if that is known', async () => {
  const { page, shows } = await openScreen();
  await page.evaluate(() => probe.ask('b'));
  await page.evaluate(() => probe.calls[1]?.reject({ code: 'CONNECTION_LOST', reason: 'clock_wrong' }));
  await shows('b: errors.clock_wrong');
});

test('an action takes no call twice until its outcome has been seen, but a value that is changed back', async () => {
  const { page, answer } = await openScreen();
  const callsAfter = (...values: string[]) =>
    page.evaluate(values => {
      for (const value of values) probe.save('row', value);
      return probe.calls.length - 1;
    }, values);
  expect(await callsAfter('5', '5', '7', '5')).toBe(3);
  await answer(3, 'saved');
  expect(await callsAfter('5')).toBe(3);
  await page.clock.runFor(1000);
  expect(await callsAfter('5')).toBe(4);
});
