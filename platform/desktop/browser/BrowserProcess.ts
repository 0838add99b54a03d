import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import type { CDPSession, Connection } from 'puppeteer-core';
import { PipeTransport } from './PipeTransport';

/** A page in a window of its own. */
export interface BrowserPage {
  id: string;
  session: CDPSession;
}

export interface BrowserOptions {
  program: string;
  /** The browser's own profile, shared with no other browser. */
  profile: string;
  headless: boolean;
  /** Open only for tests and for looking into the windows from outside. */
  debuggingPort?: number;
  switches: string[];
  log(message: string): void;
  /** A page tried to open another window at this address. */
  onPopup(address: string): void;
  /** The browser opened a page of its own, which is closed again: on a Mac that is a click on the program's icon. */
  onOwnPage(): void;
  onPageGone(id: string): void;
  /** The browser ended without being asked, and every page with it. */
  onCrash(): void;
  /** The same by the user's wish. */
  onQuit(): void;
}

interface Started {
  process: ChildProcess;
  exited: Promise<number | null>;
  /** What it wrote last. */
  complaint(): string;
}

interface Running extends Started {
  connection: Connection;
}

interface Expected {
  found(page: BrowserPage): void;
}

const SWITCHES = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-breakpad',
  '--disable-features=Translate,MediaRouter,OptimizationHints,HttpsUpgrades',
  '--hide-crash-restore-bubble',
  // The profile holds no secrets, so nobody need unlock a key ring for it.
  '--password-store=basic',
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  // A window behind another one goes on drawing progress and previews.
  '--disable-backgrounding-occluded-windows',
  // Without it, an administrator's start on Windows hands over to one without those rights, which knows no pipe.
  '--do-not-de-elevate',
];

/** The profile's lock is held by a browser that still shuts down. */
const PROFILE_IN_USE = 21;
const PROFILE_WAIT_MS = 15_000;
/** Shorter than a window waits for its page, so that the user hears the cause. */
const START_MS = 50_000;
const OPEN_MS = 20_000;
const END_MS = 5000;

/**
 * The browser that shows the windows. Without `--no-startup-window` it would end with its last window;
 * so it stays, and a hidden window comes back at once.
 */
export class BrowserProcess {
  private running: Promise<Running> | undefined;
  /** The browser's process, from its very start. */
  private started: Started | undefined;
  /** The same once it answers. */
  private current: Running | undefined;
  private expected: Expected | undefined;
  private opening: Promise<unknown> = Promise.resolve();
  private ending = false;

  constructor(private readonly options: BrowserOptions) {}

  /** Starts the browser ahead of the first window. */
  warmUp(): void {
    this.start().catch(() => {}); // the first window tells
  }

  async connection(): Promise<Connection> {
    return (await this.start()).connection;
  }

  /** Opens a window at `address`; one at a time, since nothing but the order tells which window is whose. */
  openPage(address: string): Promise<BrowserPage> {
    const opened = this.opening.then(() => this.openNext(address));
    this.opening = opened.catch(() => undefined);
    return opened;
  }

  async closePage({ id }: BrowserPage): Promise<void> {
    await this.current?.connection.send('Target.closeTarget', { targetId: id }).catch(() => {});
  }

  /** Ends the browser and everything it started. */
  async end(): Promise<void> {
    this.ending = true;
    const { started, current } = this;
    if (!started) return;
    if (current) current.connection.send('Browser.close').catch(() => {});
    else started.process.kill();
    await Promise.race([started.exited, sleep(END_MS, undefined, { ref: false })]);
    // Also when it has ended: the processes that it started may lag behind.
    killAll(started.process);
    await started.exited;
  }

  /** Ends it at once, for when this process has no time left. */
  kill(): void {
    if (this.started) killAll(this.started.process);
  }

  private async openNext(address: string): Promise<BrowserPage> {
    const { connection } = await this.start();
    const page = new Promise<BrowserPage>((found) => {
      this.expected = { found };
    });
    const given = new AbortController();
    try {
      if (this.options.headless) {
        await connection.send('Target.createTarget', { url: address, newWindow: true });
      } else {
        await this.handOver([`--app=${address}`]);
      }
      const late = sleep(OPEN_MS, undefined, { signal: given.signal }).then(() => {
        throw new Error('The browser did not open a window');
      });
      return await Promise.race([page, late]);
    } finally {
      given.abort();
      this.expected = undefined;
    }
  }

  /** A second start with the same profile hands its arguments to the running browser and ends. */
  private async handOver(args: string[]): Promise<void> {
    const second = spawn(this.options.program, [...this.commonSwitches(), ...args], {
      stdio: 'ignore',
      env: environment(),
    });
    await new Promise<void>((resolve, reject) => {
      second.on('error', reject);
      second.on('exit', (code) =>
        code === 0
          ? resolve()
          : reject(new Error(`The browser refused to open a window (exit code ${code})`)),
      );
    });
  }

  private commonSwitches(): string[] {
    // As root the browser starts only without its sandbox, and would warn of that in every window.
    const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
    return [`--user-data-dir=${this.options.profile}`, ...SWITCHES, ...root, ...this.options.switches];
  }

  private start(): Promise<Running> {
    if (this.ending) return Promise.reject(new Error('The program is quitting'));
    this.running ??= this.launch().catch((error) => {
      this.running = undefined;
      throw error;
    });
    return this.running;
  }

  private async launch(): Promise<Running> {
    prepareProfile(this.options.profile);
    const deadline = Date.now() + PROFILE_WAIT_MS;
    while (!this.ending) {
      const running = await this.spawn();
      const { connection, exited } = running;
      const hangs = setTimeout(() => killAll(running.process), START_MS);
      const answered = await Promise.race([
        connection.send('Browser.getVersion').then(
          () => true,
          () => false,
        ),
        exited.then(() => false),
      ]);
      if (answered) {
        clearTimeout(hangs);
        await this.follow(running);
        return running;
      }
      const code = await exited;
      clearTimeout(hangs);
      // While an earlier browser still shuts down, a start is handed to it (0) or refused.
      if (code !== 0 && code !== PROFILE_IN_USE)
        throw new Error(`The browser did not start: ${running.complaint()}`);
      if (Date.now() > deadline) throw new Error('The browser of an earlier start is still running');
      if (code === PROFILE_IN_USE) removeForeignLock(this.options.profile);
      await sleep(100);
    }
    throw new Error('The program is quitting');
  }

  private async spawn(): Promise<Running> {
    const { headless, debuggingPort } = this.options;
    const child = spawn(
      this.options.program,
      [
        ...this.commonSwitches(),
        '--remote-debugging-pipe',
        '--no-startup-window',
        ...(headless ? ['--headless=new'] : []),
        ...(debuggingPort === undefined ? [] : [`--remote-debugging-port=${debuggingPort}`]),
      ],
      {
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        env: environment(),
        // Ctrl+C in the terminal is for this process, which first lets the pages finish.
        detached: process.platform !== 'win32',
      },
    );
    let errors = '';
    child.stderr!.on('data', (chunk) => {
      errors = (errors + chunk).slice(-1000);
    });
    const exited = new Promise<number | null>((resolve) => {
      child.on('exit', resolve);
      child.on('error', (error) => {
        errors = error.message;
        resolve(-1);
      });
    });
    const started = { process: child, exited, complaint: () => errors.trim() || 'it did not answer' };
    this.started = started;
    exited.then(() => {
      if (this.started === started) this.started = undefined;
    });
    // Loaded while the browser starts. The whole package would take ten times as long, at every start.
    const part = await import('puppeteer-core/internal/cdp/Connection.js');
    const { Connection } = part as unknown as typeof import('puppeteer-core');
    const [, , , output, input] = child.stdio as unknown as [null, null, Readable, Writable, Readable];
    const connection = new Connection('', new PipeTransport(output, input));
    return { ...started, connection };
  }

  private async follow(running: Running): Promise<void> {
    const { connection, exited } = running;
    this.current = running;
    exited.then((code) => {
      this.current = undefined;
      this.running = undefined;
      if (this.ending) return;
      // On a Mac every window has its program's "Quit" in the menu, and on Command+Q.
      if (code === 0 && process.platform === 'darwin') return this.options.onQuit();
      this.options.log(`The browser ended (${code ?? 'killed'})`);
      this.options.onCrash();
    });
    const pages = new Map<string, string>();
    connection.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const session = connection.session(sessionId);
      if (!session) return;
      pages.set(sessionId, targetInfo.targetId);
      void this.meet({ id: targetInfo.targetId, session }, targetInfo.url, targetInfo.openerId);
    });
    connection.on('Target.detachedFromTarget', ({ sessionId }) => {
      const id = pages.get(sessionId);
      pages.delete(sessionId);
      if (id) this.options.onPageGone(id);
    });
    await connection.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  private async meet(page: BrowserPage, address: string, opener: string | undefined): Promise<void> {
    const { session } = page;
    const expected = this.expected;
    if (expected && !opener && !address.startsWith('chrome:') && !address.startsWith('devtools:')) {
      this.expected = undefined;
      expected.found(page);
      return;
    }
    if (address.startsWith('devtools:')) {
      await session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
      return;
    }
    if (!opener && !expected && isBrowsersOwn(address)) this.options.onOwnPage();
    // A popup. It has to run before it is closed, or the page that opened it freezes; its first request
    // tells where it was going and is never sent.
    const wanted = new Promise<string>((resolve) => {
      session.once('Fetch.requestPaused', ({ request }) => resolve(request.url));
      setTimeout(resolve, 1000, '').unref();
    });
    session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }).catch(() => {});
    // Not waited for: a popup whose request is held may not answer any more.
    session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    const target = opener ? await wanted : '';
    await this.closePage(page);
    if (target) this.options.onPopup(target);
  }
}

/** It may not know yet which of its pages it will show. */
function isBrowsersOwn(address: string): boolean {
  return ['', 'about:blank'].includes(address) || address.startsWith('chrome:');
}

/** In a plain "C" locale the browser cannot read Chinese paths, and one in its own profile's path makes it crash. */
function environment(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = process.env;
  const isFit = process.platform !== 'linux' || /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '');
  return isFit ? process.env : { ...process.env, LC_ALL: 'C.UTF-8' };
}

function killAll(browser: ChildProcess): void {
  if (process.platform === 'win32') {
    browser.kill();
    return;
  }
  try {
    // The browser leads a process group of its own.
    process.kill(-browser.pid!, 'SIGKILL');
  } catch {} // nothing is left of it
}

/** Settings that a browser has no switch for: it must not offer to save or fill in what the user types. */
function prepareProfile(profile: string): void {
  const folder = join(profile, 'Default');
  mkdirSync(folder, { recursive: true });
  const preferences = {
    autofill: { credit_card_enabled: false, profile_enabled: false },
    credentials_enable_service: false,
    profile: { password_manager_enabled: false },
    translate: { enabled: false },
  };
  try {
    writeFileSync(join(folder, 'Preferences'), JSON.stringify(preferences), { flag: 'wx' });
  } catch {} // made in an earlier run
}

/** A lock left on another machine (a moved home folder, a renamed computer) is never given back. */
function removeForeignLock(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock, { force: true });
  } catch {}
}
