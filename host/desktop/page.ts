import type { KeyPress } from './index.ts';

/** Sent by `guardPage` to the host. */
export type PageReport =
  | { drawn: boolean; screen: Area }
  | { focused: boolean }
  | { locked: boolean; idleSince: number | null }
  | { refused: string }
  | { clicked: number }
  | { closeRequested: true }
  | { inspector: true };

/** The screen without taskbar and the like. */
export interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface KeyRule extends KeyPress {
  /** `quiet`: for the page, but not for the browser. */
  verdict: 'quiet' | 'swallow' | 'inspector';
}

declare const tellDesktop: (report: string) => void;
declare const IdleDetector: new () => EventTarget & {
  userState: 'active' | 'idle';
  screenState: 'locked' | 'unlocked';
  start(options: { threshold: number }): Promise<void>;
};

/** Runs in the page before its own scripts. It is sent there as text, so it can't use anything defined outside. */
export function guardPage(keyRules: KeyRule[]) {
  const IDLE_AFTER_MS = 60_000; // the detector's minimum
  const tell = (report: PageReport) => tellDesktop(JSON.stringify(report));

  function interceptKey(event: KeyboardEvent) {
    // On an Arabic keyboard Ctrl+R arrives as Ctrl+ق, but the browser still reloads.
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

  // Only hides the browser's menu: the page's own menus open before. Where text can be written, people paste from it.
  // While it is made up, nothing is selected there: it would offer to search the web for a family's number.
  addEventListener('contextmenu', event => {
    const field = event.target as HTMLInputElement;
    if (!field.matches(':read-write')) return event.preventDefault();
    const selection = getSelection() as Selection;
    const selected = selection.toString();
    if (!selected) return;
    const { selectionStart, selectionEnd } = field;
    selection.modify('move', 'forward', 'character');
    setTimeout(() => {
      if (selectionStart !== null) return field.setSelectionRange(selectionStart, selectionEnd);
      // E-mail fields don't tell where it was, but it ended at the caret.
      for (const _ of selected) selection.modify('extend', 'backward', 'character');
    });
  });

  // The browser shows the address of the link under the pointer in a corner of the window. To prevent that, the link
  // loses its address until a key or a click needs it.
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
  // The browser doesn't let a page close a window that no page has opened.
  window.close = () => tell({ closeRequested: true });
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

  // Otherwise a file that is dropped outside a drop area replaces the page.
  addEventListener('dragover', event => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });

  if (window !== top) return;

  // `checkNavigation` in the host only sees http addresses.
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
    if (!document.body.hasChildNodes()) return; // the blank page with which the browser started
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
  system.start({ threshold: IDLE_AFTER_MS }).catch(() => {}); // the user then counts as active
}

/** Runs in the page, like `guardPage`. */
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

/** The rules are made in advance, because a key event can't wait for an answer from the host. */
export function keyRules(interceptKey: (key: KeyPress) => 'page' | 'swallow' | 'inspector'): KeyRule[] {
  const presses = KEYS.flatMap(key => MODIFIERS.map(modifiers => ({ key, ...modifiers })));
  return presses.flatMap(press => {
    const verdict = interceptKey(press);
    if (verdict !== 'page') return { ...press, verdict };
    return isForBrowser(press) ? { ...press, verdict: 'quiet' } : [];
  });
}

/** The browser's own shortcuts but Ctrl+P: new tabs, downloads, and Ctrl+W, which is easily hit by accident. */
function isForBrowser({ key, ctrl, shift, meta }: KeyPress) {
  if ((ctrl || meta) && 'jnost'.includes(key)) return true;
  if (ctrl && ['w', 'q', 'F4'].includes(key)) return true;
  return key === 'F7' || (shift && key === 'Escape');
}
