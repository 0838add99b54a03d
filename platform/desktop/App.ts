export interface AppIdentity {
  /** The program's name as the system shows it; its data folder is called so too. */
  name: string;
  /** The program's id on systems that group windows by one, "com.example.app". */
  id: string;
  version: string;
  /** Tells this build from others, also from those of the same version. */
  build?: string;
  /** A PNG or SVG file. Windows whose page names no icon of its own carry it. */
  icon?: string;
}

/** Something is missing on this machine that the user can mend; the message says what, in plain words. */
export class CannotStart extends Error {}

export interface PageSettings {
  /** The built page: `index.html` and what it loads. */
  folder: string;
  /** Runs in every window before the page's own scripts, as the body of a function `(desktop: DesktopPage)`. */
  bridgeScript: string;
  /**
   * From where its pictures, films and sounds may come ("https:" is the whole web). With them the page gets a policy: it
   * runs no scripts but its own, and sends nothing elsewhere. Without them it may do what any page may.
   */
  mediaSources?: readonly string[];
}

/**
 * `data`: settings of this user; `resources`: what ships with the program; `program`: the program itself; `build`: the
 * built files that run, whose main script lies one folder below.
 */
export type AppFolder = 'data' | 'resources' | 'temporary' | 'program' | 'build';

export interface QuitEvent {
  /** Holds this quit back. Works once: the next `quit()` goes through whatever its listeners say. */
  cancel(): void;
}

export interface AppEvents {
  'before-quit': QuitEvent;
  /** The program was started again; the arguments are those of the second start. */
  'second-instance': { args: string[] };
  /** The user asked for the running program; comes after `second-instance`. */
  activate: undefined;
  'window-all-closed': undefined;
  /** The user chose these files or folders, in a dialog or by dropping them on a window. */
  'files-picked': { paths: string[] };
  /** A page asked for another window of the program, by the route that it would have: "/player?id=3". */
  'window-asked': { route: string };
}

export interface App {
  readonly name: string;
  readonly version: string;
  /** Installed on this machine, not run from a checkout. */
  readonly isPackaged: boolean;
  /** True from the first `quit()` on. */
  readonly isQuitting: boolean;
  /** Comes first, once: the data folder and the lock depend on it. */
  identify(identity: AppIdentity): void;
  /**
   * True in the first instance. A second start hands its arguments to the first and gets false: it should
   * end. With `--quit` among the arguments the running instance quits, and the answer is always false.
   *
   * A running instance of another build has not the pages that lie there now. It quits, and this one takes its place:
   * `onWaiting` hears of that. Fails with `CannotStart` when that takes too long.
   */
  lockInstance(onWaiting?: () => void): Promise<boolean>;
  /**
   * Opens the server that windows load from, and warms up the browser. Windows can be made afterwards.
   * Fails with `CannotStart` where there is no browser or nothing to show a window on.
   */
  start(page: PageSettings): Promise<void>;
  /** Resolves when `start` has finished. */
  whenReady(): Promise<void>;
  /** Resolves when the first page has been sent: work that keeps this process busy does well to wait for it. */
  whenPageSent(): Promise<void>;
  on<E extends keyof AppEvents>(event: E, listener: (event: AppEvents[E]) => void): () => void;
  folder(kind: AppFolder): string;
  /** Asks the listeners of `before-quit`, closes every window, ends the browser and then this process. */
  quit(exitCode?: number): void;
  /**
   * Runs `task` when every window is closed, just before this process ends. The signal tells it that the program has
   * been started again, which waits for the end: what can be done another time should be left.
   */
  whenQuit(task: (signal: AbortSignal) => Promise<void>): void;
  /** As `quit`, and starts the program again. */
  restart(): void;
}
