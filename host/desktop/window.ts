import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, Target } from './browser.ts';
import type { WindowOptions } from './index.ts';
import { type Area, guardPage, keyRules, type PageReport, showNotice } from './page.ts';

const PERMISSIONS = [
  'notifications',
  'idle-detection',
  'clipboard-read',
  'clipboard-write',
  'geolocation',
  'loopback-network',
  'local-network',
];

/** A minimised window may never report that it is drawn, so it is shown this long after the page has loaded. */
const PATIENCE_MS = 500;

export type ShellWindow = Awaited<ReturnType<typeof openWindow>>;

/** Shows the window when the page has loaded. */
export async function openWindow(browser: Browser, options: WindowOptions) {
  const { send, sendPage, targetId } = browser;
  const page = { focused: false, locked: false, idleSince: null as number | null };
  const ready = Promise.withResolvers<Area>();
  const clicks: (() => void)[] = [];
  let isEnding = false;

  listen(browser, report => {
    if ('drawn' in report) setTimeout(ready.resolve, report.drawn ? 0 : PATIENCE_MS, report.screen);
    else if ('refused' in report) refuse(report.refused);
    else if ('clicked' in report) clicks[report.clicked]?.();
    else if ('inspector' in report) attempt(openInspector());
    else if ('closeRequested' in report) attempt(close());
    else Object.assign(page, report);
  });
  checkNavigation(browser, options);
  closeNewWindows(browser);
  letPageAskBeforeClosing(browser, () => isEnding);
  browser.on('Inspector.targetCrashed', () => attempt(sendPage('Page.reload')));
  const closed = hasClosed(browser);
  if (process.platform === 'darwin') keepRunningOnMac(browser, closed, options);
  else closed.then(options.onClosed);

  try {
    await prepare(browser, options);
    await sendPage('Page.navigate', { url: options.url });
    const [screen] = await Promise.all([ready.promise, options.showAfter]);
    await show(browser, centre(screen, options));
    // The page only reports changes, and counted as focused while it was hidden.
    const focus = await sendPage<Evaluated<boolean>>('Runtime.evaluate', {
      expression: 'document.hasFocus()',
    });
    page.focused = focus.result.value;
  } catch (error) {
    // If the user closes the window while it loads, calls fail shortly before `closed` resolves. That is no error.
    if (await Promise.race([closed.then(() => true), wait(1000, false)])) return new Promise<never>(() => {});
    throw error;
  }
  if (options.inspector) attempt(openInspector());

  /** The application's own pages aren't opened in another browser. */
  function refuse(url: string) {
    if (!options.isInternal(url)) options.onBlocked(url);
  }

  /** Closes without asking about unsaved input. */
  async function close() {
    isEnding = true;
    await sendPage('Page.close');
    await closed;
  }

  /** Sets the size, because new windows are as small as the hidden one was. */
  async function openInspector() {
    const inspector = (await send('Target.openDevTools', { targetId })) as { targetId: string };
    const window = await browser.findWindow(inspector.targetId);
    const { left, top, width, height } = await ready.promise;
    const half = Math.round(width / 2);
    await window.setBounds({ left: left + half, top, width: half, height });
  }

  return {
    focus: () => attempt(raise(browser)),
    hasFocus: () => page.focused,
    close,
    idleSeconds: () => (page.idleSince ? Math.floor((Date.now() - page.idleSince) / 1000) : 0),
    isScreenLocked: () => page.locked,
    notify({ title, body, icon, onClick = () => {} }: Notice) {
      const notice = { id: clicks.push(onClick) - 1, title, body, icon };
      attempt(sendPage('Runtime.evaluate', { expression: `(${showNotice})(${JSON.stringify(notice)})` }));
    },
  };
}

function listen(browser: Browser, receive: (report: PageReport) => void) {
  browser.on<{ payload: string }>('Runtime.bindingCalled', ({ payload }) => receive(JSON.parse(payload)));
}

function checkNavigation({ on, sendPage, targetId }: Browser, { isInternal, onBlocked }: WindowOptions) {
  on<PausedRequest>('Fetch.requestPaused', ({ requestId, request, frameId }) => {
    if (frameId !== targetId || isInternal(request.url)) {
      return attempt(sendPage('Fetch.continueRequest', { requestId }));
    }
    attempt(sendPage('Fetch.failRequest', { requestId, errorReason: 'Aborted' }));
    onBlocked(request.url);
  });
}

/** `guardPage` prevents new windows from links and scripts, but the browser can open some itself. */
function closeNewWindows({ on, send }: Browser) {
  on<Target>('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (type === 'page') attempt(send('Target.closeTarget', { targetId }));
  });
}

/**
 * If the user closes the window with unsaved input, the browser would ask in its own words and language. Instead the
 * page gets a `closing` event, asks the user, and calls `window.close()`.
 */
function letPageAskBeforeClosing({ on, sendPage }: Browser, isEnding: () => boolean) {
  on<{ type: string }>('Page.javascriptDialogOpening', async ({ type }) => {
    if (type !== 'beforeunload') return;
    const accept = isEnding();
    await attempt(sendPage('Page.handleJavaScriptDialog', { accept }));
    if (!accept) attempt(sendPage('Runtime.evaluate', { expression: 'dispatchEvent(new Event("closing"))' }));
  });
}

function hasClosed({ on, ended, targetId }: Browser) {
  return new Promise<void>(resolve => {
    on<{ targetId: string }>('Target.targetDestroyed', target => {
      if (target.targetId === targetId) resolve();
    });
    ended.then(resolve);
  });
}

/** On macOS the browser keeps running without a window, and a click on its icon opens a new one. */
async function keepRunningOnMac(browser: Browser, closed: Promise<void>, options: WindowOptions) {
  const { on, ended } = browser;
  ended.then(options.onClosed);
  await closed;
  options.onClosedOnMac();
  on<Target>('Target.targetCreated', ({ targetInfo: { type } }) => {
    if (type === 'page') options.onReopenOnMac();
  });
}

async function prepare(browser: Browser, { url, globals = {}, interceptKey }: WindowOptions) {
  const { send, sendPage } = browser;
  const { origin } = new URL(url);
  await Promise.all([
    attempt(sendPage('Emulation.setTimezoneOverride', { timezoneId: process.env.TZ ?? '' })),
    ...PERMISSIONS.map(name =>
      // Fails for permissions that an older browser doesn't know, and doesn't need.
      attempt(send('Browser.setPermission', { permission: { name }, setting: 'granted', origin })),
    ),
    sendPage('Page.enable'),
    sendPage('Runtime.enable'),
    sendPage('Runtime.addBinding', { name: 'tellDesktop' }),
    sendPage('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${guardPage})(${JSON.stringify(keyRules(interceptKey))})`,
    }),
    sendPage('Page.addScriptToEvaluateOnNewDocument', {
      source: `if (origin === ${JSON.stringify(origin)}) Object.assign(window, ${JSON.stringify(globals)})`,
    }),
    sendPage('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    // Otherwise the browser delays the work of the hidden page.
    sendPage('Emulation.setFocusEmulationEnabled', { enabled: true }),
  ]);
}

async function show(browser: Browser, bounds: Area) {
  const { sendPage, window } = browser;
  await window.restore();
  await attempt(window.setBounds(bounds));
  await attempt(window.setBounds({ windowState: 'maximized' }));
  // Sent together, because the page is busy drawing and answers late.
  await Promise.all([
    sendPage('Emulation.setFocusEmulationEnabled', { enabled: false }),
    sendPage('Page.resetNavigationHistory'), // so that the user can't go back to the blank page
    sendPage('Page.bringToFront'),
  ]);
}

async function raise({ sendPage, window }: Browser) {
  await window.restore();
  await sendPage('Page.bringToFront');
}

/** The window's place when it isn't maximised. */
function centre(screen: Area, size: { width: number; height: number }): Area {
  const width = Math.min(size.width, screen.width);
  const height = Math.min(size.height, screen.height);
  return {
    left: screen.left + Math.round((screen.width - width) / 2),
    top: screen.top + Math.round((screen.height - height) / 2),
    width,
    height,
  };
}

/** For calls that may fail: the system can refuse them, or the page or browser may have been closed. */
async function attempt(call: Promise<unknown>) {
  await call.catch(() => {});
}

interface Notice {
  title: string;
  body: string;
  icon: string;
  onClick?: () => void;
}

interface Evaluated<T> {
  result: { value: T };
}

interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string };
}
