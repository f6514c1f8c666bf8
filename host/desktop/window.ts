import type { Browser } from './browser.ts';
import type { WindowOptions } from './index.ts';
import { guardPage, keyRules, type PageReport, showNotice } from './page.ts';

const PERMISSIONS = [
  'notifications',
  'idle-detection',
  'clipboard-read',
  'clipboard-write',
  'geolocation',
  'loopback-network',
  'local-network',
];

export type ShellWindow = Awaited<ReturnType<typeof openWindow>>;

/** Loads the page into the browser's blank window and shows it, maximised, when the page is ready. */
export async function openWindow(browser: Browser, options: WindowOptions) {
  const { send, sendPage, setBounds, targetId } = browser;
  const ready = Promise.withResolvers<void>();
  const clicks: (() => void)[] = [];
  let focused = false;
  let locked = false;
  let idleSince: number | null = null;

  browser.on<{ payload: string }>('Runtime.bindingCalled', ({ payload }) => receive(JSON.parse(payload)));
  browser.on<PausedRequest>('Fetch.requestPaused', decideNavigation);
  browser.on<{ targetInfo: { type: string; targetId: string } }>('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type === 'page') attempt(send('Target.closeTarget', { targetId: targetInfo.targetId }));
  });
  const closed = new Promise<void>(resolve => {
    browser.on<{ targetId: string }>('Target.targetDestroyed', target => {
      if (target.targetId === targetId) resolve();
    });
    browser.ended.then(resolve);
  });
  closed.then(options.onClosed);

  const { origin } = new URL(options.url);
  await Promise.all([
    ...PERMISSIONS.map(name =>
      // A browser that doesn't know a permission doesn't ask for it either.
      attempt(send('Browser.setPermission', { permission: { name }, setting: 'granted', origin })),
    ),
    sendPage('Page.enable'),
    sendPage('Runtime.enable'),
    sendPage('Runtime.addBinding', { name: 'tellDesktop' }),
    sendPage('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    sendPage('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${guardPage})(${JSON.stringify(keyRules(options.interceptKey))})`,
    }),
    // A minimised page would put off its work.
    sendPage('Emulation.setFocusEmulationEnabled', { enabled: true }),
  ]);
  await sendPage('Page.navigate', { url: options.url });
  await Promise.race([ready.promise, closed]);
  await Promise.all([show(), sendPage('Page.resetNavigationHistory')]); // nobody goes back to the blank page
  if (options.inspector) openInspector();

  function receive(report: PageReport) {
    if ('ready' in report) ready.resolve();
    if ('focused' in report) focused = report.focused;
    if ('locked' in report) locked = report.locked;
    if ('idleSince' in report) idleSince = report.idleSince;
    if ('refused' in report) refuse(report.refused);
    if ('clicked' in report) clicks[report.clicked]?.();
    if ('inspector' in report) openInspector();
  }

  function decideNavigation({ requestId, request, frameId }: PausedRequest) {
    if (frameId !== targetId || options.isInternal(request.url)) {
      return attempt(sendPage('Fetch.continueRequest', { requestId }));
    }
    attempt(sendPage('Fetch.failRequest', { requestId, errorReason: 'Aborted' }));
    options.onBlocked(request.url);
  }

  /** The application's own address in a second window is of no use to anyone. */
  function refuse(url: string) {
    if (!options.isInternal(url)) options.onBlocked(url);
  }

  async function show() {
    await setBounds({ windowState: 'normal' });
    await setBounds({ left: 100, top: 50, width: options.width, height: options.height });
    await setBounds({ windowState: 'maximized' });
    await sendPage('Emulation.setFocusEmulationEnabled', { enabled: false });
    await sendPage('Page.bringToFront');
  }

  function openInspector() {
    attempt(send('Target.openDevTools', { targetId }));
  }

  return {
    async focus() {
      if (await browser.isMinimized()) await setBounds({ windowState: 'normal' });
      await sendPage('Page.bringToFront');
    },
    hasFocus: () => focused,
    async close() {
      await sendPage('Page.close');
      await closed;
    },
    idleSeconds: () => (idleSince ? Math.floor((Date.now() - idleSince) / 1000) : 0),
    isScreenLocked: () => locked,
    notify({ title, body, onClick = () => {} }: { title: string; body: string; onClick?: () => void }) {
      const notice = { id: clicks.push(onClick) - 1, title, body };
      attempt(sendPage('Runtime.evaluate', { expression: `(${showNotice})(${JSON.stringify(notice)})` }));
    },
  };
}

interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string };
}

/** For calls that may fail: the page or the whole browser can be gone by the time they arrive. */
function attempt(call: Promise<unknown>) {
  return call.catch(() => {});
}
