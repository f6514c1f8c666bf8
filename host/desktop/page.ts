import type { KeyPress } from './index.ts';

/** What the page's side of the shell tells the host. */
export type PageReport =
  | { ready: true }
  | { focused: boolean }
  | { locked: boolean; idleSince: number | null }
  | { refused: string }
  | { clicked: number }
  | { inspector: true };

type Verdicts = Record<string, 'swallow' | 'inspector'>;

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
export function guardPage(verdicts: Verdicts) {
  const IDLE_AFTER_MS = 60_000; // the least that the detector takes
  const tell = (report: PageReport) => tellDesktop(JSON.stringify(report));

  function interceptKey(event: KeyboardEvent) {
    const { ctrlKey, shiftKey, altKey, metaKey, code } = event;
    // Ctrl+R is Ctrl+ق on an Arabic keyboard; the browser goes by the key's place, and so do we.
    const key = /^Key[A-Z]$/.test(code) && event.key > '~' ? code.slice(3) : event.key;
    const verdict = verdicts[[key.toLowerCase(), ctrlKey, shiftKey, altKey, metaKey].join()];
    if (!verdict) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (verdict === 'inspector' && event.type === 'keydown') tell({ inspector: true });
  }
  for (const type of ['keydown', 'keypress', 'keyup'] as const) addEventListener(type, interceptKey, true);

  // The browser's own menu has no place in the application; a menu of the page has opened by now.
  addEventListener('contextmenu', event => event.preventDefault());

  window.open = url => {
    tell({ refused: new URL(url ?? '', document.baseURI).href });
    return null;
  };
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

  if (window !== top) return;

  // The host looks at every http address itself; the others load without asking it.
  navigation.addEventListener('navigate', event => {
    if (event.downloadRequest !== null || /^https?:/.test(event.destination.url)) return;
    event.preventDefault();
    tell({ refused: event.destination.url });
  });

  // By then the page's modules have run, and what they asked to be drawn is drawn.
  addEventListener('DOMContentLoaded', () => requestIdleCallback(() => tell({ ready: true })));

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
export function showNotice({ id, title, body }: { id: number; title: string; body: string }) {
  new Notification(title, { body }).onclick = () => tellDesktop(JSON.stringify({ clicked: id }));
}

const KEYS = [
  ...'abcdefghijklmnopqrstuvwxyz0123456789',
  ...Array.from({ length: 12 }, (_, index) => `F${index + 1}`),
  ...['Escape', 'Enter', 'Tab', 'Backspace', 'Delete', 'Insert', 'Home', 'End', 'PageUp', 'PageDown'],
];

/**
 * The page cannot wait for the host's word on a key, so every key is asked for beforehand, alone and with
 * each combination of modifiers.
 */
export function keyVerdicts(interceptKey: (key: KeyPress) => 'page' | 'swallow' | 'inspector') {
  const verdicts: Verdicts = {};
  for (const key of KEYS) {
    for (let modifiers = 0; modifiers < 16; modifiers++) {
      const [ctrl, shift, alt, meta] = [1, 2, 4, 8].map(bit => (modifiers & bit) !== 0) as [
        boolean,
        boolean,
        boolean,
        boolean,
      ];
      const verdict = interceptKey({ key, ctrl, shift, alt, meta });
      if (verdict !== 'page') verdicts[[key.toLowerCase(), ctrl, shift, alt, meta].join()] = verdict;
    }
  }
  return verdicts;
}
