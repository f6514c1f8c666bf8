import type { KeyPress } from './index.ts';

/** What the page's side of the shell tells the host. */
export type PageReport =
  | { drawn: boolean; screen: Area }
  | { focused: boolean }
  | { locked: boolean; idleSince: number | null }
  | { refused: string }
  | { clicked: number }
  | { asked: true }
  | { inspector: true };

/** The part of the screen that windows can take. */
export interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface KeyRule extends KeyPress {
  /** `quiet`: the page gets the key, the browser doesn't. */
  verdict: 'quiet' | 'swallow' | 'inspector';
}

declare const tellDesktop: (report: string) => void;
declare const IdleDetector: new () => EventTarget & {
  userState: 'active' | 'idle';
  screenState: 'locked' | 'unlocked';
  start(options: { threshold: number }): Promise<void>;
};

/**
 * Runs in the page before the page's own scripts. It is handed over as text, so it uses nothing from outside
 * itself but the binding to the host.
 */
export function guardPage(keyRules: KeyRule[]) {
  const IDLE_AFTER_MS = 60_000; // the least that the detector takes
  const tell = (report: PageReport) => tellDesktop(JSON.stringify(report));

  function interceptKey(event: KeyboardEvent) {
    // Ctrl+R is Ctrl+ق on an Arabic keyboard; the browser goes by the key's place, and so do we.
    const latin = event.key > '~' && /^Key([A-Z])$/.exec(event.code)?.[1];
    const key = (latin || event.key).toLowerCase();
    const rule = keyRules.find(
      rule =>
        rule.key.toLowerCase() === key &&
        rule.ctrl === event.ctrlKey &&
        rule.shift === event.shiftKey &&
        rule.alt === event.altKey &&
        rule.meta === event.metaKey,
    );
    if (!rule) return;
    event.preventDefault();
    if (rule.verdict !== 'quiet') event.stopImmediatePropagation();
    if (rule.verdict === 'inspector' && event.type === 'keydown') tell({ inspector: true });
  }
  for (const type of ['keydown', 'keypress', 'keyup'] as const) addEventListener(type, interceptKey, true);

  // The browser's own menu has no place in the application; a menu of the page has opened by now.
  addEventListener('contextmenu', event => event.preventDefault());

  // The browser would write the address of the link under the pointer into the window's corner. So that link has
  // none, until a key or a click that the page leaves to the browser needs it.
  let restoreAddress = () => {};
  addEventListener('mouseover', ({ target }) => {
    const link = (target as Element).closest<HTMLAnchorElement>('a[href^="#"], a[href][download]');
    if (!link) return;
    const address = link.getAttribute('href') as string;
    Object.assign(link, { role: link.role ?? 'link', tabIndex: link.tabIndex });
    link.style.cursor = 'pointer';
    link.removeAttribute('href');
    restoreAddress = () => link.href || link.setAttribute('href', address);
  });
  addEventListener('mouseout', () => restoreAddress());
  addEventListener('keydown', () => restoreAddress(), true);
  addEventListener('click', event => event.defaultPrevented || restoreAddress());

  window.open = url => {
    tell({ refused: new URL(url ?? '', document.baseURI).href });
    return null;
  };
  // The browser lets no page close a window that it hasn't opened.
  window.close = () => tell({ asked: true });
  function refuseNewWindow(event: MouseEvent) {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement);
    const opensWindow =
      link?.target === '_blank' || event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1;
    if (!link?.href || link.download || !opensWindow || event.defaultPrevented) return;
    event.preventDefault();
    tell({ refused: link.href });
  }
  addEventListener('click', refuseNewWindow);
  addEventListener('auxclick', refuseNewWindow);

  // A file dropped beside its place would be opened in the page's stead.
  addEventListener('dragover', event => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });

  if (window !== top) return;

  // The host looks at every http address itself; the others load without asking it.
  navigation.addEventListener('navigate', event => {
    if (event.downloadRequest !== null || /^https?:/.test(event.destination.url)) return;
    event.preventDefault();
    tell({ refused: event.destination.url });
  });

  function tellReady(drawn: boolean) {
    const {
      availLeft: left,
      availTop: top,
      availWidth: width,
      availHeight: height,
    } = screen as Screen & {
      availLeft: number;
      availTop: number;
    };
    tell({ drawn, screen: { left, top, width, height } });
  }
  addEventListener('DOMContentLoaded', () => {
    if (!document.body.hasChildNodes()) return; // the blank page that the browser began with, if it came late
    tellReady(false);
    requestIdleCallback(() => tellReady(true));
  });

  const tellFocus = () => setTimeout(() => tell({ focused: document.hasFocus() }));
  addEventListener('focus', tellFocus);
  addEventListener('blur', tellFocus);

  const system = new IdleDetector();
  system.addEventListener('change', () =>
    tell({
      locked: system.screenState === 'locked',
      idleSince: system.userState === 'idle' ? Date.now() - IDLE_AFTER_MS : null,
    }),
  );
  system.start({ threshold: IDLE_AFTER_MS }).catch(() => {}); // then the user counts as active
}

/** Runs in the page, like the guard. */
export function showNotice({
  id,
  title,
  ...options
}: {
  id: number;
  title: string;
  body: string;
  icon: string;
}) {
  new Notification(title, options).onclick = () => tellDesktop(JSON.stringify({ clicked: id }));
}

const KEYS = [
  ...'abcdefghijklmnopqrstuvwxyz0123456789',
  ...Array.from({ length: 12 }, (_, index) => `F${index + 1}`),
  ...['Escape', 'Enter', 'Tab', 'Backspace', 'Delete', 'Insert', 'Home', 'End', 'PageUp', 'PageDown'],
];
const MODIFIERS = Array.from({ length: 16 }, (_, bits) => ({
  ctrl: (bits & 1) > 0,
  shift: (bits & 2) > 0,
  alt: (bits & 4) > 0,
  meta: (bits & 8) > 0,
}));

/** A key event cannot wait for the host's word, so the host is asked for every key beforehand. */
export function keyRules(interceptKey: (key: KeyPress) => 'page' | 'swallow' | 'inspector'): KeyRule[] {
  const presses = KEYS.flatMap(key => MODIFIERS.map(modifiers => ({ key, ...modifiers })));
  return presses.flatMap(press => {
    const verdict = interceptKey(press);
    if (verdict !== 'page') return { ...press, verdict };
    return isForBrowser(press) ? { ...press, verdict: 'quiet' } : [];
  });
}

/**
 * Saving or printing the page, new windows and tabs, downloads, caret browsing, the browser's task manager; and
 * closing the window by a slip beside the letters that one writes with.
 */
function isForBrowser({ key, ctrl, shift, meta }: KeyPress) {
  if ((ctrl || meta) && 'jnopst'.includes(key)) return true;
  if (ctrl && ['w', 'q', 'F4'].includes(key)) return true;
  return key === 'F7' || (shift && key === 'Escape');
}
