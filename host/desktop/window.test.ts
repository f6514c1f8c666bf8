import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { listen } from '../../local/stand-ins/listen.ts';
import { type Browser, findBrowser, startBrowser } from './browser.ts';
import type { WindowOptions } from './index.ts';
import { openWindow } from './window.ts';

const PAGE = `<!doctype html>
<a id="link" target="_blank" href="https://example.com/link">link</a>
<a id="inner" href="#/students" style="position: fixed; inset: 0">inner</a>
<input id="phone" value="01005550142" style="position: fixed; left: 0; top: 200px">
<input id="email" type="email" value="huda@example.com" style="position: fixed; left: 0; top: 300px">
<input id="fixed" readonly value="A7" style="position: fixed; left: 0; top: 400px">
<script>
  const keys = [];
  addEventListener('keydown', event => keys.push([event.key, event.defaultPrevented ? 'page' : 'browser']));
  const menus = [];
  addEventListener('contextmenu', event => {
    menus.push([event.target.id, event.defaultPrevented ? 'none' : String(getSelection())]);
    event.preventDefault();
  });
  fetch('/open');
</script>`;

const folder = mkdtempSync(join(tmpdir(), 'morvelo-window-'));
const openPages: ServerResponse[] = [];
const server = createServer((request, response) => {
  if (request.url === '/') response.setHeader('Content-Type', 'text/html').end(PAGE);
  else if (request.url === '/open')
    openPages.push(response); // stays open as long as the page
  else response.writeHead(404).end();
});
const blocked = vi.fn();
const closed = Promise.withResolvers<void>();
let url: string;
let browser: Browser;

beforeAll(async () => {
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', '');
  url = `http://127.0.0.1:${await listen(server)}/`;
  browser = await startBrowser({ name: 'Test', profile: join(folder, 'window') });
  vi.stubEnv('TZ', 'Asia/Tokyo');
  await openWindow(browser, options());
});

afterAll(async () => {
  await browser?.close();
  server.closeAllConnections();
  server.close();
  await rm(folder, { recursive: true, maxRetries: 10 }); // a crashed browser's processes may still write
});

const options = (): WindowOptions => ({
  url,
  width: 1400,
  height: 900,
  isInternal: address => address.startsWith(url),
  onBlocked: blocked,
  interceptKey: ({ key, ctrl }) => (key === 'F5' || (ctrl && key === 'r') ? 'swallow' : 'page'),
  onClosed: closed.resolve,
  onClosedOnMac() {},
  onReopenOnMac() {},
});

async function evaluate(expression: string) {
  const { result } = await browser.sendPage<{ result: { value: unknown } }>('Runtime.evaluate', {
    expression,
    userGesture: true,
    returnByValue: true,
  });
  return result.value;
}

test('the page goes by the time zone of its host', async () => {
  expect(await evaluate('new Date("2026-12-27T03:46Z").getHours()')).toBe(12);
});

test.each([
  ['location.href = "https://example.com/"', 'https://example.com/'],
  ['location.href = "mailto:someone@example.com"', 'mailto:someone@example.com'],
  ['open("https://example.com/new")', 'https://example.com/new'],
  ['document.getElementById("link").click()', 'https://example.com/link'],
])('%s leaves the page where it is', async (action, address) => {
  await evaluate(`${action}; null`);
  await expect.poll(() => blocked.mock.lastCall).toEqual([address]);
  expect(await evaluate('location.href')).toBe(url);
});

test('a file dropped on the window does not replace the page', async () => {
  await browser.sendPage('Page.navigate', { url: 'file:///etc/hosts' });
  expect(blocked).toHaveBeenLastCalledWith('file:///etc/hosts');
  expect(await evaluate('location.href')).toBe(url);
});

test('the page gets every key but those that are kept from it, and the browser prints', async () => {
  const CTRL = 2;
  const presses = [
    { key: 'F5', code: 'F5' },
    { key: 'r', code: 'KeyR', modifiers: CTRL },
    { key: 'ق', code: 'KeyR', modifiers: CTRL }, // the same key on an Arabic keyboard
    { key: 'r', code: 'KeyR' },
    { key: 's', code: 'KeyS', modifiers: CTRL },
    { key: 'p', code: 'KeyP', modifiers: CTRL },
    { key: 'ح', code: 'KeyP', modifiers: CTRL },
  ];
  for (const press of presses)
    await browser.sendPage('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press });
  expect(await evaluate('keys')).toEqual([
    ['r', 'browser'],
    ['s', 'page'],
    ['p', 'browser'],
    ['ح', 'browser'],
  ]);
});

test("a link under the pointer has no address for the window's corner, and still leads to its page", async () => {
  const mouse = (type: string, more = {}) =>
    browser.sendPage('Input.dispatchMouseEvent', { type, x: 50, y: 50, ...more });
  await mouse('mouseMoved');
  await expect.poll(() => evaluate('[inner.href, inner.role, inner.tabIndex]')).toEqual(['', 'link', 0]);
  for (const type of ['mousePressed', 'mouseReleased']) await mouse(type, { button: 'left', clickCount: 1 });
  await expect.poll(() => evaluate('location.hash')).toBe('#/students');
});

test('the browser’s menu opens where text can be written only, and isn’t told what is selected there', async () => {
  async function openMenu(y: number, opened: [string, string]) {
    await browser.sendPage('Input.dispatchMouseEvent', { type: 'mousePressed', x: 20, y, button: 'right' });
    await expect.poll(() => evaluate('menus.at(-1)')).toEqual(opened);
  }
  await openMenu(50, ['inner', 'none']);
  await openMenu(410, ['fixed', 'none']);
  for (const [field, y, part] of [
    ['phone', 210, '0100555'],
    ['email', 310, 'huda@ex'],
  ] as const) {
    await evaluate(`${field}.focus(); getSelection().modify('move', 'backward', 'lineboundary')`);
    for (const _ of part) await evaluate("getSelection().modify('extend', 'forward', 'character')");
    await openMenu(y, [field, '']);
    await expect.poll(() => evaluate('String(getSelection())')).toBe(part); // a pasted text replaces it
  }
});

test.runIf(process.platform === 'linux')(
  'a browser that ends before its window can be used is started once more',
  async () => {
    const browser = findBrowser();
    const standIn = join(folder, 'browser');
    const started = join(folder, 'started');
    vi.stubEnv('MORVELO_BROWSER', standIn);
    onTestFinished(() => void vi.stubEnv('MORVELO_BROWSER', browser));
    const script = (rest: string) => `#!/bin/sh\necho >> '${started}'\n${rest}`;

    const isSecond = `[ "$(wc -l < '${started}')" = 2 ]`;
    writeFileSync(standIn, script(`${isSecond} && exec '${browser}' "$@"`), { mode: 0o755 });
    const second = await startBrowser({ name: 'Test', profile: join(folder, 'second') });
    expect(await second.sendPage('Runtime.evaluate', { expression: '1' })).toBeTruthy();
    await second.close();

    const page = { method: 'Target.targetCreated', params: { targetInfo: { type: 'page', targetId: '1' } } };
    writeFileSync(standIn, script(`printf '{"id":1}\\0${JSON.stringify(page)}\\0' >&4`));
    const never = startBrowser({ name: 'Test', profile: join(folder, 'never') });
    await expect(never).rejects.toMatchObject({ code: 'BROWSER_ENDED' });
    expect(readFileSync(started, 'utf8')).toHaveLength(4);
  },
);

test.runIf(process.platform === 'linux')('a browser that is old or never answers gives way', async () => {
  const { PATH } = process.env;
  const browser = findBrowser();
  const asked = join(folder, 'asked');
  const add = (name: string, version: number, script: string) =>
    writeFileSync(
      join(folder, name),
      `#!/bin/sh\nPATH='${PATH}'\n[ "$1" = --version ] && echo ${version}.0.6478.127 && exit\n${script}`,
      { mode: 0o755 },
    );
  add('google-chrome', 109, `exec '${browser}' "$@"`);
  add('microsoft-edge', 126, `touch '${asked}'; exec sleep 600`);
  add('chromium', 126, `exec '${browser}' "$@"`);
  vi.stubEnv('PATH', folder);
  vi.stubEnv('MORVELO_BROWSER', undefined);
  onTestFinished(() => void vi.stubEnv('PATH', PATH).stubEnv('MORVELO_BROWSER', browser));
  expect(findBrowser()).toBe(join(folder, 'microsoft-edge'));

  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const starting = startBrowser({ name: 'Test', profile: join(folder, 'choice') });
  await vi.waitUntil(() => existsSync(asked), { timeout: 30_000 });
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  await (await starting).close();
});

test('on macOS the application goes on without its window, until it is wanted back or quit', async () => {
  const browser = await startBrowser({ name: 'Test', profile: join(folder, 'mac') });
  const { platform } = process;
  const pretend = (value: string) => Object.defineProperty(process, 'platform', { value });
  onTestFinished(() => void pretend(platform));
  pretend('darwin');
  const told: string[] = [];
  const window = await openWindow(browser, {
    ...options(),
    onClosedOnMac: () => told.push('left'),
    onReopenOnMac: () => told.push('wanted back'),
    onClosed: () => told.push('closed'),
  });
  expect(window.hasFocus()).toBe(true); // known before the page reports a change

  await window.close();
  await browser.send('Target.createTarget', { url: 'about:blank' }); // as a click on the icon does
  await expect.poll(() => told).toEqual(['left', 'wanted back']);
  await browser.close();
  expect(told).toEqual(['left', 'wanted back', 'closed']);
});

test('the browser ends when the program that opened it is killed', async () => {
  const program = `
    import { startBrowser } from './host/desktop/browser.ts';
    const browser = await startBrowser({ name: 'Test', profile: ${JSON.stringify(join(folder, 'orphan'))} });
    await browser.sendPage('Page.navigate', { url: '${url}' });`;
  const already = openPages.length;
  const host = spawn(process.execPath, ['--input-type=module', '--eval', program]);
  const page = await vi.waitUntil(() => openPages[already], { timeout: 30_000 });
  host.kill('SIGKILL');
  await once(page, 'close');
});

test.each([
  ['begins to load', 'Page.navigate'],
  ['has just been shown', 'Runtime.evaluate'],
])('a window that is closed as it %s has not failed', async (_, moment) => {
  const browser = await startBrowser({ name: 'Test', profile: join(folder, moment) });
  const called = Promise.withResolvers<void>();
  const sendPage = async (method: string, params?: object) => {
    if (method !== moment) return browser.sendPage(method, params);
    await browser.close(); // as it ends by itself with its only window
    return browser.sendPage(method, params).finally(called.resolve);
  };
  const closed = vi.fn();
  const failed = vi.fn();
  openWindow({ ...browser, sendPage } as Browser, { ...options(), onClosed: closed }).catch(failed);
  await called.promise;
  await new Promise(setImmediate);
  expect(closed).toHaveBeenCalled();
  expect(failed).not.toHaveBeenCalled();
});

test('a crash of the browser closes the window', async () => {
  browser.send('Browser.crash').catch(() => {});
  await closed.promise;
});
