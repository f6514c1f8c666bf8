/**
 * What an operating system and a window give a desktop application. The rest of the program
 * sees only these types; `createDesktop` fills them with an app window of a browser that is
 * on the machine, driven over the browser's debugging pipe.
 */

export interface Desktop {
  readonly name: string;
  readonly version: string;
  /** A packaged build, or the source tree. */
  readonly packaged: boolean;
  /** The per-user folder of the application's own files; it exists. */
  readonly userData: string;
  /** Where a packaged build keeps its settings file, icon and other resource files. */
  readonly resources: string;
  readonly encryption: Encryption;

  /** False when another copy runs with this user-data folder; that copy is told of the launch. */
  acquireSingleInstanceLock(onSecondLaunch: () => void): Promise<boolean>;
  /**
   * Starts the browser without showing anything, so that the window can open at once later. `blankPage` has the
   * origin of the window's page, which then takes over its process instead of waiting for another.
   */
  warmUp(blankPage: string): void;
  openWindow(options: WindowOptions): Promise<AppWindow>;
  /** To be called when `process.env.TZ` has changed: the page goes by it too. */
  followTimeZone(): void;
  /** The window is open, but its browser is too old to show every page as it should be. */
  isBrowserOutdated(): Promise<boolean>;
  /** Opens an http or https address in the user's default browser; rejects when it could not. */
  openExternal(url: string): Promise<void>;
  showNotification(notice: { title: string; body: string; onClick?: () => void }): void;
  /** Seconds since the user last touched mouse or keyboard, anywhere in the system; 0 within the first minute. */
  idleSeconds(): number;
  isScreenLocked(): boolean;
  /** Ends the browser and gives the lock back. */
  close(): Promise<void>;
}

export interface WindowOptions {
  url: string;
  /** What the page finds in its `window`. Unlike its address, the browser writes none of it to the disk. */
  globals?: Record<string, string>;
  width: number;
  height: number;
  /** Until then the page loads unseen. */
  showAfter?: Promise<void>;
  /** Asked for every navigation of the window; what it refuses is cancelled and handed to `onBlocked`. */
  isInternal(url: string): boolean;
  onBlocked(url: string): void;
  /** Asked once for every key and combination, when the window opens; the page never sees what it keeps. */
  interceptKey(key: KeyPress): 'page' | 'swallow' | 'inspector';
  /** The application is to end with its window. */
  onClosed(): void;
  /** On macOS it goes on without one, until its user quits it or wants the window back: then open it again. */
  onLeft(): void;
  onWantedBack(): void;
  inspector?: boolean;
}

export interface KeyPress {
  key: string;
  ctrl: boolean;
  shift: boolean;
  alt: boolean;
  meta: boolean;
}

export interface AppWindow {
  /** Restores the window when it is minimised, shows it and gives it the focus. */
  focus(): Promise<void>;
  hasFocus(): boolean;
  close(): Promise<void>;
}

/** The operating system's per-user encryption of small strings. */
export interface Encryption {
  isAvailable(): Promise<boolean>;
  /** The key store in use, where the system tells; null without one. */
  backend(): Promise<string | null>;
  encrypt(text: string): Promise<Uint8Array>;
  /** `reencrypt` tells that the key was rotated and the value should be written anew. */
  decrypt(bytes: Uint8Array): Promise<{ text: string; reencrypt: boolean }>;
}
