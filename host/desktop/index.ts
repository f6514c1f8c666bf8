/*
 * The rest of the program uses only these types. `createDesktop` implements them with an installed browser, which is
 * controlled over its debugging pipe.
 */
export interface Desktop {
  readonly name: string;
  readonly version: string;
  /** False when run from the source tree. */
  readonly packaged: boolean;
  /** The folder with the application's files for this user of the computer. */
  readonly userData: string;
  /** Contains the settings file. In a packaged build, its parent is the installation's folder. */
  readonly resources: string;
  readonly encryption: Encryption;

  /** False if the application already runs with this user-data folder: then `onSecondLaunch` is called there. */
  acquireSingleInstanceLock(onSecondLaunch: () => void): Promise<boolean>;
  /**
   * Starts the browser without showing anything, so that the window opens faster later. `blankPage` must have the
   * origin of the window's page, so that both use the same process.
   */
  warmUp(blankPage: string): void;
  openWindow(options: WindowOptions): Promise<AppWindow>;
  /** Whether the browser is too old to show every page correctly. */
  isBrowserOutdated(): Promise<boolean>;
  /** Opens an http or https address in the user's default browser. */
  openExternal(url: string): Promise<void>;
  showNotification(notice: { title: string; body: string; onClick?: () => void }): void;
  /** Seconds since the user last used mouse or keyboard in any program; 0 during the first minute. */
  idleSeconds(): number;
  isScreenLocked(): boolean;
  /** Ends the browser and releases the lock. */
  close(): Promise<void>;
}

export interface WindowOptions {
  url: string;
  /** Set in the page's `window`. For secrets: unlike the address, they aren't written to the browser's history. */
  globals?: Record<string, string>;
  width: number;
  height: number;
  /** The window stays hidden until then. */
  showAfter?: Promise<void>;
  /** If false, the window doesn't open the address, and `onBlocked` is called. */
  isInternal(url: string): boolean;
  onBlocked(url: string): void;
  /** Called for every key combination when the window opens, not when a key is pressed. */
  interceptKey(key: KeyPress): 'page' | 'swallow' | 'inspector';
  /** The application must end now. */
  onClosed(): void;
  /** On macOS the application keeps running without a window, until the user quits or reopens it. */
  onClosedOnMac(): void;
  onReopenOnMac(): void;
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
  /** Also restores a minimised window. */
  focus(): Promise<void>;
  hasFocus(): boolean;
  close(): Promise<void>;
}

/** Encrypts short texts for this user of the computer. */
export interface Encryption {
  isAvailable(): Promise<boolean>;
  /** The name of the system's key store; null if it can't be used. */
  backend(): Promise<string | null>;
  encrypt(text: string): Promise<Uint8Array>;
  /** `reencrypt`: the key has been replaced, and the value should be encrypted with the new one. */
  decrypt(bytes: Uint8Array): Promise<{ text: string; reencrypt: boolean }>;
}
