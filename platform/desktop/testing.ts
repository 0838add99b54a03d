import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import {
  appendFileSync,
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, delimiter, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, connect, type Page } from 'puppeteer-core';
import { PAGE_ORIGIN } from './server/PageServer';

/** Where programs keep their data, by system. */
const DATA_FOLDERS = { linux: '.config', darwin: 'Library/Application Support', win32: 'AppData/Roaming' };
/** Long enough for any machine: it only ends what hangs. */
const HANGS_MS = 120_000;

/** What lets a program take a folder for the user's home, on any system: it must never meet his own data. */
export function homeVariables(home: string): Record<string, string> {
  return { HOME: home, USERPROFILE: home, APPDATA: join(home, DATA_FOLDERS.win32) };
}

export interface ProgramOptions {
  /** Arguments for Node.js: the program's script and what it is started with. */
  args: string[];
  /** Keep it to start the program again with the same data; a fresh temporary folder when absent. */
  home?: string;
  environment?: Record<string, string>;
}

/**
 * Starts the program without a display and drives it from outside, as a user would. It runs in a home folder
 * of its own, so several can run side by side.
 */
export async function startProgram(options: ProgramOptions): Promise<TestProgram> {
  const program = new TestProgram(options);
  await program.connect();
  return program;
}

export class TestProgram {
  readonly home: string;
  readonly process: ChildProcess;
  /** What the program wrote to the terminal. */
  output = '';
  private readonly folder = mkdtempSync(join(tmpdir(), 'program-'));
  private browser: Browser | undefined;
  /** Those of previews, by their port. */
  private readonly apart = new Map<string, Browser>();

  constructor({ args, home, environment }: ProgramOptions) {
    this.home = home ?? join(this.folder, 'home');
    mkdirSync(this.home, { recursive: true });
    // After a kill it names the browser of the earlier run, which may not have ended yet.
    rmSync(this.findPortFile() ?? '', { force: true });
    this.process = spawn(process.execPath, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        ...homeVariables(this.home),
        PATH: [this.makeOpener(), process.env.PATH].join(delimiter),
        TESSALOOM_HEADLESS: '1',
        ENABLE_REMOTE_DEBUGGING: 'true',
        // Any free port; the browser writes down which.
        TESSALOOM_DEBUGGING_PORT: '0',
        TESSALOOM_CHOICES: join(this.folder, 'choices'),
        ...environment,
      },
    });
    for (const stream of [this.process.stdout!, this.process.stderr!]) {
      stream.on('data', (chunk) => {
        this.output += chunk;
      });
    }
  }

  /** Waits for the browser; `startProgram` has done so. Needed again after the browser was ended. */
  async connect(): Promise<void> {
    await this.browser?.disconnect();
    this.browser = await this.until('the browser', async () => {
      const file = this.findPortFile();
      const [port] = file ? readFileSync(file, 'utf8').split('\n') : [];
      if (!port) return undefined;
      const browserURL = `http://127.0.0.1:${port}`;
      // The stand-ins of services use a certificate of their own.
      return connect({ browserURL, defaultViewport: null, acceptInsecureCerts: true }).catch(() => undefined);
    });
  }

  /** Waits for a window at a route: "/image-splitter"; the main window's start is "/". */
  async window(route = '/'): Promise<TestWindow> {
    const page = await this.until(`a window at "${route}"`, async () =>
      (await this.browser!.pages()).find((page) => isAt(page.url(), route)),
    );
    page.setDefaultTimeout(HANGS_MS);
    await page.waitForFunction('document.readyState === "complete"');
    return new TestWindow(page);
  }

  /** The pages of other servers that the program shows, such as previews: each has a browser of its own. */
  async pagesApart(): Promise<Page[]> {
    for (const file of this.findPortFiles(/^preview-\d+$/)) {
      const [port = ''] = readFileSync(file, 'utf8').split('\n');
      if (!port || this.apart.get(port)?.connected) continue;
      const browserURL = `http://127.0.0.1:${port}`;
      // It may have ended, or not have begun to answer.
      const browser = await connect({ browserURL, defaultViewport: null }).catch(() => undefined);
      if (browser) this.apart.set(port, browser);
    }
    const browsers = [...this.apart.values()].filter(({ connected }) => connected);
    return (await Promise.all(browsers.map((browser) => browser.pages().catch(() => [])))).flat();
  }

  /** The routes of the open windows. */
  async routes(): Promise<string[]> {
    const pages = await this.browser!.pages();
    return pages.flatMap((page) => (page.url().startsWith(PAGE_ORIGIN) ? [routeOf(page.url())] : []));
  }

  /** As a Mac does when its icon in the Dock is pressed: the browser opens an empty window of its own. */
  async clickIcon(): Promise<void> {
    const session = await this.browser!.target().createCDPSession();
    const empty = await session.send('Target.createTarget', { url: 'chrome://version/', newWindow: true });
    await this.until('the empty window to close', async () => {
      const { targetInfos } = await session.send('Target.getTargets');
      return targetInfos.some(({ targetId }) => targetId === empty.targetId) ? undefined : true;
    });
    await session.detach();
  }

  /** Answers the next file dialog with these paths; without an answer a dialog counts as cancelled. */
  choose(...paths: string[]): void {
    appendFileSync(join(this.folder, 'choices'), `${JSON.stringify(paths)}\n`);
  }

  /** What was handed to the system's browser, file manager and other programs. */
  opened(): string[] {
    const list = join(this.folder, 'opened');
    return existsSync(list) ? readFileSync(list, 'utf8').trim().split('\n') : [];
  }

  /** Ends the program as the system would, removes its traces, and answers its exit code. */
  async quit(): Promise<number | null> {
    for (const browser of [this.browser, ...this.apart.values()]) await browser?.disconnect().catch(() => {});
    const ended = this.waitForExit();
    this.process.kill('SIGTERM');
    const code = await ended;
    // A helper of the browser may still be writing.
    await rm(this.folder, { recursive: true, force: true }).catch(() => {});
    return code;
  }

  async waitForExit(): Promise<number | null> {
    const { process: program } = this;
    if (program.exitCode !== null || program.signalCode !== null) return program.exitCode;
    const timer = setTimeout(() => program.kill('SIGKILL'), HANGS_MS);
    const code = await new Promise<number | null>((resolve) => program.once('exit', resolve));
    clearTimeout(timer);
    return code;
  }

  private async until<T>(what: string, find: () => Promise<T | undefined>): Promise<T> {
    const deadline = Date.now() + HANGS_MS;
    while (Date.now() < deadline) {
      if (this.process.exitCode !== null) break;
      const found = await find();
      if (found !== undefined) return found;
      await sleep(50);
    }
    throw new Error(`Waited in vain for ${what}. The program wrote:\n${this.output}`);
  }

  private findPortFile(): string | undefined {
    return this.findPortFiles(/^browser$/)[0];
  }

  /** By the names of the browsers' profiles. */
  private findPortFiles(profile: RegExp): string[] {
    const list = (folder: string) =>
      existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : [];
    const data = join(this.home, DATA_FOLDERS[process.platform as keyof typeof DATA_FOLDERS]);
    const profiles = list(data)
      .filter((folder) => statSync(folder, { throwIfNoEntry: false })?.isDirectory())
      .flatMap(list)
      .filter((folder) => profile.test(basename(folder)));
    return profiles.map((folder) => join(folder, 'DevToolsActivePort')).filter(existsSync);
  }

  /** Stands in for the system's opener and writes down what it was given. */
  private makeOpener(): string {
    const programs = join(this.folder, 'programs');
    mkdirSync(programs);
    const opener = join(programs, 'xdg-open');
    writeFileSync(opener, `#!/bin/sh\nprintf '%s\\n' "$1" >> '${join(this.folder, 'opened')}'\n`);
    chmodSync(opener, 0o755);
    return programs;
  }
}

/** One window; selectors are those of puppeteer, with `::-p-text(...)` for what is written on the screen. */
export class TestWindow {
  constructor(readonly page: Page) {}

  /** Runs an expression or function in the page, where `window.appBridge` is the real bridge. */
  evaluate: Page['evaluate'] = (...args) => this.page.evaluate(...args);

  async click(selector: string): Promise<void> {
    await this.page.locator(selector).click();
  }

  async type(selector: string, text: string): Promise<void> {
    await this.click(selector);
    await this.page.keyboard.type(text);
  }

  async waitFor(selector: string): Promise<void> {
    await this.page.waitForSelector(selector, { visible: true });
  }

  /** What is to be read there. */
  async text(selector = 'body'): Promise<string> {
    // biome-ignore lint/performance/useDomNodeTextContent: hidden text and scripts are nothing the user reads
    return this.page.$eval(selector, (element) => (element as HTMLElement).innerText);
  }

  async screenshot(file: string): Promise<void> {
    await this.page.screenshot({ path: file as `${string}.png` });
  }

  /** As the X of the window does: the page is asked first. */
  async close(): Promise<void> {
    const closed = new Promise((resolve) => this.page.once('close', resolve));
    await this.page.close({ runBeforeUnload: true });
    await closed;
  }
}

/** The command lines that hold a text, such as the folder of a browser's profile. */
export function processesWith(text: string): string[] {
  const lines = execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split('\n');
  return lines.filter((line) => line.includes(text));
}

const routeOf = (address: string) => new URL(address).hash.slice(1) || '/';

function isAt(address: string, route: string): boolean {
  if (!address.startsWith(`${PAGE_ORIGIN}/`)) return false;
  const found = routeOf(address);
  return route === '/'
    ? found === '/'
    : found === route || (/^[/?]/.test(found.slice(route.length)) && found.startsWith(route));
}
