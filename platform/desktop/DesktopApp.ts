/*
 * Runs a desktop program whose windows are shown by a separate browser process: it keeps to one
 * instance per data folder, serves the page from a local server, launches the browser and winds
 * everything down again. `identify` must come first, because the name decides the data folder that
 * both the lock and the browser profile use. What windows, the browser and second starts report
 * reaches the program through one emitter. An ordinary end goes through `quit`, which asks the
 * listeners, and then `end`, which takes things down in a fixed order.
 */
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { messageOf } from '../errors';
import {
  type App,
  type AppEvents,
  type AppFolder,
  type AppIdentity,
  CannotStart,
  type PageSettings,
} from './App';
import { ApartBrowsers } from './browser/ApartBrowsers';
import { BrowserProcess } from './browser/BrowserProcess';
import { findBrowser } from './browser/findBrowser';
import { chooserPage } from './chooser/chooserPage';
import { Emitter } from './Emitter';
import type { Ipc } from './Ipc';
import { installedFile, installedStarter } from './installation';
import { holdInstanceLock, type InstanceLock } from './instanceLock';
import { dataFolder } from './instanceSocket';
import type { Schemes } from './Schemes';
import type { System } from './System';
import { PAGE_HOST, PageServer } from './server/PageServer';
import { WindowHost } from './WindowHost';

const DEBUGGING_PORT = 9222;
/** The argument by which a second start names its build. */
const BUILD = '--build=';
const PATIENCE_MS = 1000;

export interface AppParts {
  ipc: Ipc;
  schemes: Schemes;
  system: System;
  environment: NodeJS.ProcessEnv;
  /**
   * The first is the script that was started: folders are derived from it, and a restart outside
   * an installation runs it again.
   */
  args: string[];
  exit(code: number): void;
}

export class DesktopApp implements App {
  readonly windows: WindowHost;
  /**
   * Stays true even when a listener held the first quit back; that is how the second one knows to
   * go through.
   */
  isQuitting = false;
  browser: BrowserProcess | undefined;
  private apart: ApartBrowsers | undefined;
  private readonly events = new Emitter<AppEvents>();
  private identity: AppIdentity | undefined;
  private lock: InstanceLock | undefined;
  private server: PageServer | undefined;
  /**
   * Set once the shutdown has begun. From then on another `quit` can change the exit code but
   * starts nothing.
   */
  private quitting: Promise<void> | undefined;
  private exitCode = 0;
  private restarts = false;
  private readonly beforeExit: ((signal: AbortSignal) => Promise<void>)[] = [];
  /** Somebody waits for the end of this process. */
  private readonly awaited = new AbortController();
  /**
   * Must stand before `ready`: initializers run in order, and this one would otherwise overwrite
   * the resolver, so that `whenReady` never resolved.
   */
  private reportReady = () => {};
  private readonly ready = new Promise<void>((resolve) => {
    this.reportReady = resolve;
  });

  constructor(private readonly parts: AppParts) {
    this.windows = new WindowHost({
      ipc: parts.ipc,
      schemes: parts.schemes,
      openExternal: (address) => parts.system.openExternal(address),
      log: (message) => console.error(`[Desktop] ${message}`),
      onFilesPicked: (paths) => this.filesPicked(paths),
      onWindowAsked: (route) => this.events.emit('window-asked', { route }),
      onAllClosed: () => this.events.emit('window-all-closed', undefined),
    });
  }

  get name(): string {
    return this.identified.name;
  }

  get version(): string {
    return this.identified.version;
  }

  /**
   * Looked up on the disk at each reading, by a file that marks an installation.
   */
  get isPackaged(): boolean {
    return existsSync(installedFile(this.folder('program')));
  }

  identify(identity: AppIdentity): void {
    this.identity = identity;
  }

  async lockInstance(onWaiting?: () => void): Promise<boolean> {
    const { args } = this.parts;
    const { build } = this.identified;
    const asksToQuit = args.includes('--quit');
    const told = build ? [...args, BUILD + build] : args;
    // Handles what a later start sends. False means that this instance is on its way out, true
    // that the message has been dealt with.
    const hear = (message: string[]) => {
      const isBuild = (arg: string) => arg.startsWith(BUILD);
      const itsBuild = message.find(isBuild)?.slice(BUILD.length);
      const isToQuit = message.includes('--quit');
      // If build "a" runs and "b" starts, the message carries `--build=b` and "a" gives way. Where
      // either side names no build, the running one stays.
      const isReplaced = !isToQuit && build !== undefined && itsBuild !== undefined && itsBuild !== build;
      if (this.isQuitting || isReplaced) {
        // Tasks given to `whenQuit` learn from this that another start is waiting.
        this.awaited.abort();
        if (!this.isQuitting) this.quit();
        return false;
      }
      if (isToQuit) {
        this.quit();
      } else {
        // The build argument was added for this exchange, so listeners do not see it.
        this.events.emit('second-instance', { args: message.filter((arg) => !isBuild(arg)) });
        this.events.emit('activate', undefined);
      }
      return true;
    };
    this.lock = await holdInstanceLock(this.folder('data'), told, hear, asksToQuit ? undefined : onWaiting);
    if (!asksToQuit) return this.lock !== undefined;
    // With `--quit` and no instance running, this process has just got the lock itself and must
    // let it go.
    this.lock?.release();
    return false;
  }

  async start(page: PageSettings): Promise<void> {
    if (!existsSync(join(page.folder, 'index.html'))) {
      throw new Error(`The page is not built: there is no index.html in ${page.folder}`);
    }
    const { environment, schemes } = this.parts;
    const headless = environment.TESSALOOM_HEADLESS === '1';
    if (!headless) requireDisplay(environment);
    const program = requireBrowser(environment);

    this.server = new PageServer({
      folder: page.folder,
      mediaSources: page.mediaSources,
      schemes,
      pages: { chooser: chooserPage },
      icon: this.identified.icon,
      // Undefined when no window belongs to the parameters.
      takesSocket: (parameters) => {
        const link = this.windows.linkFor(parameters);
        return link && ((socket) => link.connect(parameters.get('visit') ?? '', socket));
      },
      // Clicks on notices are looked up first; a window's link gets the post only if there is
      // none.
      takesPost: (parameters) => {
        const click = this.windows.noticeClickFor(parameters);
        if (click) return click;
        const link = this.windows.linkFor(parameters);
        return link && ((body) => link.receivePost(parameters.get('visit') ?? '', body));
      },
    });
    const port = await this.server.listen();
    this.browser = new BrowserProcess({
      program,
      profile: join(this.folder('data'), 'browser'),
      headless,
      debuggingPort: debuggingPort(environment),
      switches: [`--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${port}, MAP ${PAGE_HOST} 127.0.0.1`],
      log: this.windows.log,
      onPopup: (address) => this.windows.openOutside(address),
      onOwnPage: () => {
        // One that was closed just now has no page any more, and may still count as visible.
        const isSeen = [...this.windows.windows].some(({ page }) => page !== undefined);
        if (!isSeen) this.events.emit('activate', undefined);
      },
      onPageGone: (id) => this.windows.pageGone(id),
      onCrash: () => this.windows.browserGone(),
      onQuit: () => this.quit(),
    });
    this.apart = new ApartBrowsers({
      program,
      folder: this.folder('data'),
      headless,
      debuggingPort: debuggingPort(environment) === undefined ? undefined : 0,
      log: this.windows.log,
      onPageGone: (id) => this.windows.pageGone(id),
    });
    this.browser.warmUp();
    const { browser, apart, server } = this;
    this.windows.setStage({ browser, apart, server, bridgeScript: page.bridgeScript });
    this.endWithProcess(browser, apart);
    // Comes last, since whoever waits for it may open windows at once, and those need the stage.
    // If `start` throws, the promise stays pending.
    this.reportReady();
  }

  whenReady(): Promise<void> {
    return this.ready;
  }

  async whenPageSent(): Promise<void> {
    // The server exists only after `start`; asked earlier, the next line would find none and not
    // wait at all.
    await this.ready;
    await this.server?.pageSent;
  }

  on<E extends keyof AppEvents>(event: E, listener: (event: AppEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  filesPicked(paths: string[]): void {
    if (paths.length > 0) this.events.emit('files-picked', { paths });
  }

  folder(kind: AppFolder): string {
    switch (kind) {
      case 'temporary':
        return tmpdir();
      case 'program':
        return programFolder(this.parts.args[0] ?? process.cwd());
      case 'build':
        // For "/srv/app/dist/main/index.js" this is "/srv/app/dist".
        return dirname(dirname(this.parts.args[0] ?? process.cwd()));
      case 'resources':
        return join(this.folder('program'), 'resources');
      case 'data':
        return dataFolder(this.name, this.parts.environment);
    }
  }

  quit(exitCode?: number): void {
    // A call without a code keeps the earlier one: `quit(3)` and then `quit()` ends with 3.
    this.exitCode = exitCode ?? this.exitCode;
    if (this.quitting) return;
    const isFirst = !this.isQuitting;
    this.isQuitting = true;
    let held = false;
    // `held` is read as soon as `emit` returns, so a listener must call `cancel` synchronously;
    // after an await it has no effect.
    this.events.emit('before-quit', {
      cancel: () => {
        held = true;
      },
    });
    // Only the first quit can be held back. It leaves `quitting` unset, so the next call gets
    // through to `end`.
    if (held && isFirst) return;
    this.quitting = this.end();
  }

  restart(): void {
    // Must be set before `quit`, as `end` reads it when all else is done.
    this.restarts = true;
    this.awaited.abort();
    this.quit();
  }

  whenQuit(task: (signal: AbortSignal) => Promise<void>): void {
    this.beforeExit.push(task);
  }

  /**
   * Windows go first, while browser and server can still carry their last messages. A failure
   * skips the remaining steps of the `try`, but the lock is still released and the process still
   * exits.
   */
  private async end(): Promise<void> {
    try {
      this.windows.isQuitting = true;
      // One by one they deliver what their pages had to say last; then the browser can go.
      await Promise.all([...this.windows.windows].map((window) => window.close()));
      await Promise.all([this.browser?.end(), this.apart?.endAll()]);
      await this.server?.close();
      // One after another, in the order in which they were added; one that fails keeps the later
      // ones from running.
      for (const task of this.beforeExit) await task(this.awaited.signal);
    } catch (error) {
      console.error('[Desktop] Quitting was not clean:', error);
      this.browser?.kill();
      this.apart?.kill();
    }
    // Released before the new process is spawned, which wants the same lock.
    this.lock?.release();
    if (this.restarts) {
      const [script = '', ...rest] = this.parts.args;
      // After an update it is another version that starts.
      const start = this.isPackaged ? installedStarter(this.folder('program')) : script;
      // Node's own switches are passed on too. Detached, without shared streams and unreferenced,
      // the child outlives this process.
      const args = [...process.execArgv, start, ...rest];
      spawn(process.execPath, args, { detached: true, stdio: 'ignore', windowsHide: true }).unref();
    }
    this.parts.exit(this.exitCode);
  }

  private endWithProcess(...browsers: { kill(): void }[]): void {
    // Covers ends that skip `end`, such as an uncaught error or the impatient exit below. Only
    // synchronous work gets done in this handler.
    process.on('exit', () => {
      for (const browser of browsers) browser.kill();
    });
    // A terminal or a pipe may go before us; what is written then is lost, and nothing else.
    for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
    let askedAt: number | undefined;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        // With a first signal at 0 ms, one at 300 ms is ignored and one at 1500 ms exits at once
        // with code 1.
        if (askedAt === undefined) {
          askedAt = Date.now();
          this.quit();
          // Whoever asks again does not want to wait. One Ctrl+C may come twice, by way of a parent process.
        } else if (Date.now() - askedAt > PATIENCE_MS) this.parts.exit(1);
      });
    }
  }

  private get identified(): AppIdentity {
    if (!this.identity) throw new Error('Call app.identify first');
    return this.identity;
  }
}

function requireDisplay(environment: NodeJS.ProcessEnv): void {
  // Only Linux is checked, and either variable is enough.
  if (process.platform !== 'linux' || environment.DISPLAY || environment.WAYLAND_DISPLAY) return;
  throw new CannotStart(
    'There is no display to show windows on. Start the program from a desktop session, ' +
      'or set TESSALOOM_HEADLESS=1 to run it without one.',
  );
}

function requireBrowser(environment: NodeJS.ProcessEnv): string {
  try {
    return findBrowser(environment);
  } catch (error) {
    // Whatever goes wrong in the search becomes a `CannotStart`, which carries a message meant for
    // the user.
    throw new CannotStart(messageOf(error));
  }
}

function debuggingPort(environment: NodeJS.ProcessEnv): number | undefined {
  // Nothing but the exact text "true" turns it on; without it the browser is given no port.
  if (environment.ENABLE_REMOTE_DEBUGGING !== 'true') return undefined;
  return Number(environment.TESSALOOM_DEBUGGING_PORT ?? DEBUGGING_PORT);
}

/**
 * The nearest folder with a package.json above the script that was started; one with resources comes first, since the
 * script may be a test runner among the program's own packages.
 */
function programFolder(script: string): string {
  // If "/repo/tool" has a package.json and "/repo" has one beside `resources`, a script in
  // "/repo/tool" yields "/repo". Without any `resources` on the way up it is "/repo/tool".
  let nearest: string | undefined;
  for (let folder = dirname(script); ; folder = dirname(folder)) {
    if (existsSync(join(folder, 'package.json'))) {
      if (existsSync(join(folder, 'resources'))) return folder;
      nearest ??= folder;
    }
    // The root is its own parent, which ends the climb. If no package.json was met, the root
    // itself is the answer.
    if (dirname(folder) === folder) return nearest ?? folder;
  }
}
