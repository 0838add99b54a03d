import { randomBytes } from 'node:crypto';
import type { Protocol } from 'puppeteer-core';
import { messageOf } from '../errors';
import type { ApartBrowsers } from './browser/ApartBrowsers';
import type { BrowserPage, BrowserProcess } from './browser/BrowserProcess';
import { DesktopWindow } from './DesktopWindow';
import type { Ipc } from './Ipc';
import type { PageLink, ShellRequests } from './PageLink';
import { createCodec } from './page/createCodec';
import type { DesktopPage } from './page/DesktopPage';
import { type PageConnection, runInPage } from './page/runInPage';
import type { Schemes } from './Schemes';
import { windowCookie } from './server/guard';
import { PAGE_ORIGIN, type PageServer } from './server/PageServer';
import type { ServerCookie, WindowOptions } from './Window';

/** What there is once the program has started. */
export interface Stage {
  browser: BrowserProcess;
  /** For the pages of other servers. */
  apart: ApartBrowsers;
  server: PageServer;
  bridgeScript: string;
}

export interface WindowHostOptions {
  onFilesPicked(paths: string[]): void;
  /** A page opened an address of its own page in a new window. */
  onWindowAsked(route: string): void;
  ipc: Ipc;
  schemes: Schemes;
  /** Hands an address to the system's program for it. */
  openExternal(address: string): Promise<void>;
  log(message: string): void;
  onAllClosed(): void;
}

/** A page of the layer itself: its script in place of the bridge, and who answers it. */
export interface LayerPage {
  script: string;
  requests: ShellRequests;
}

/** The longest that browsers allow. */
const COOKIE_SECONDS = 400 * 24 * 60 * 60;
const CRASHES = 3;
const CRASHES_MS = 60_000;

/** Every window of the program, and the rules that hold in all of them. */
export class WindowHost {
  readonly ipc: Ipc;
  readonly log: (message: string) => void;
  readonly windows = new Set<DesktopWindow>();
  /** From then on no listener can keep a window open. */
  isQuitting = false;
  private stage: Stage | undefined;
  /** The pages that may speak, by the key that their script carries. */
  private readonly links = new Map<string, PageLink>();
  /** What a click on a notice does, by the notice's id. */
  private readonly noticeClicks = new Map<string, () => void>();
  private crashes: number[] = [];
  private nextId = 1;

  constructor(private readonly options: WindowHostOptions) {
    this.ipc = options.ipc;
    this.log = options.log;
  }

  setStage(stage: Stage): void {
    this.stage = stage;
  }

  filesPicked(paths: string[]): void {
    this.options.onFilesPicked(paths);
  }

  create(options: WindowOptions, layerPage?: LayerPage): DesktopWindow {
    const window = new DesktopWindow(this.nextId++, options, this, layerPage);
    this.windows.add(window);
    if (!layerPage) this.ipc.connect(window.contents);
    return window;
  }

  /** A window whose page can do something for the whole program. */
  speaker(): DesktopWindow | undefined {
    // One that is still loading hears, and may take long to do it.
    const able = [...this.windows].filter(
      (window) => window.isConnected && window.isVisible() && !window.isLayerPage,
    );
    return able.find((window) => window.isFocused) ?? able[0];
  }

  forget(window: DesktopWindow, link: PageLink): void {
    this.windows.delete(window);
    for (const [key, known] of this.links) if (known === link) this.links.delete(key);
    if (this.windows.size === 0) this.options.onAllClosed();
  }

  linkFor(parameters: URLSearchParams): PageLink | undefined {
    return this.links.get(parameters.get('key') ?? '');
  }

  onNoticeClick(id: string, click: () => void): void {
    this.noticeClicks.set(id, click);
  }

  noticeClickFor(parameters: URLSearchParams): (() => void) | undefined {
    return this.noticeClicks.get(parameters.get('notice') ?? '');
  }

  // ---------------------------------------------------------------- pages

  /** Opens a page in a window of its own; it gets no further than `prepare` before that is done. */
  async openPage(
    address: string,
    prepare: (page: BrowserPage) => Promise<void>,
    cookieElsewhere?: ServerCookie,
  ): Promise<void> {
    if (!this.stage) throw new Error('Windows can be shown once the program has started');
    const { browser, apart, server } = this.stage;
    if (!address.startsWith(`${PAGE_ORIGIN}/`)) {
      const page = await apart.openPage(address, cookieElsewhere);
      return prepare(page).catch(async (error) => {
        await apart.closePage(page);
        throw error;
      });
    }
    const connection = await browser.connection();
    const cookie = {
      ...windowCookie,
      url: PAGE_ORIGIN,
      httpOnly: true,
      sameSite: 'Strict' as const,
      // While its last window closes, the browser forgets cookies without a date: the next window's, too.
      expires: Date.now() / 1000 + COOKIE_SECONDS,
    };
    await Promise.all([
      connection.send('Storage.setCookies', { cookies: [cookie] }),
      connection.send('Browser.setPermission', {
        permission: { name: 'notifications' },
        setting: 'granted',
        origin: PAGE_ORIGIN,
      }),
    ]);
    const letGo = server.holdPages();
    try {
      const page = await browser.openPage(address);
      await prepare(page).catch(async (error) => {
        await browser.closePage(page);
        throw error;
      });
    } finally {
      letGo();
    }
  }

  async closePage(page: BrowserPage): Promise<void> {
    const { browser, apart } = this.stage ?? {};
    await (apart?.browserOf(page) ? apart.closePage(page) : browser?.closePage(page));
  }

  async placePage(page: BrowserPage, bounds: Protocol.Browser.Bounds): Promise<void> {
    const { browser, apart } = this.stage!;
    const connection = await (apart.browserOf(page) ?? browser).connection();
    const { windowId } = await connection.send('Browser.getWindowForTarget', { targetId: page.id });
    await connection.send('Browser.setWindowBounds', { windowId, bounds });
  }

  pageGone(id: string): void {
    for (const window of this.windows) window.pageGone(id);
  }

  /** After a crash whatever was to be seen comes back, unless it keeps crashing. */
  browserGone(): void {
    const now = Date.now();
    this.crashes = [...this.crashes.filter((at) => now - at < CRASHES_MS), now];
    const tooOften = this.crashes.length > CRASHES;
    if (tooOften) this.log('The browser keeps crashing: the windows stay hidden until they are asked for');
    for (const window of this.windows) {
      if (tooOften) void window.hide();
      window.browserGone();
    }
  }

  // ---------------------------------------------------------------- rules

  openOutside(address: string): void {
    if (address.startsWith(PAGE_ORIGIN)) {
      const page = `${PAGE_ORIGIN}/#`;
      if (address.startsWith(`${page}/`)) this.options.onWindowAsked(address.slice(page.length));
      return;
    }
    this.options.openExternal(address).catch((error) => this.log(`Not opened: ${messageOf(error)}`));
  }

  /** What runs in a page of ours before its own scripts. */
  scriptFor(
    link: PageLink,
    settings: Omit<PageConnection, 'platform' | 'parameters'>,
    script = this.stage?.bridgeScript ?? '',
  ): string {
    const key = randomBytes(16).toString('hex');
    this.links.set(key, link);
    const platform = process.platform as DesktopPage['platform'];
    const connection: PageConnection = { ...settings, platform, parameters: `key=${key}` };
    // Build tools wrap functions in calls of `__name`, which a page does not know.
    return `(() => {
if (window !== window.top || location.origin !== ${JSON.stringify(PAGE_ORIGIN)}) return;
const __name = (value) => value;
const desktop = (${runInPage.toString()})((${createCodec.toString()})(), ${JSON.stringify(connection)});
(function (desktop) {
${script}
})(desktop);
})();
//# sourceURL=bridge.js`;
  }

  /**
   * Keeps a page where it is. The program's own page also reaches our schemes under their own names, and
   * shows its cookie to the program's other servers: the browser itself sends none from port to port.
   */
  async watchRequests(
    { id, session }: BrowserPage,
    isOwnPage: boolean,
    mayVisit: (address: string) => boolean,
  ): Promise<void> {
    const schemes = isOwnPage ? this.options.schemes.names() : [];
    const servers = isOwnPage ? `${PAGE_ORIGIN}:` : undefined;
    session.removeAllListeners('Fetch.requestPaused');
    session.on('Fetch.requestPaused', ({ requestId, request, frameId, resourceType }) => {
      const { url } = request;
      const isPageItself = frameId === id;
      const scheme = schemes.find((name) => url.startsWith(`${name}://`));
      const answer = () => {
        if (isPageItself && resourceType === 'Document' && !mayVisit(url)) {
          return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
        }
        if (scheme) {
          const responseHeaders = [
            { name: 'Location', value: `${PAGE_ORIGIN}/~${scheme}/${url.slice(scheme.length + 3)}` },
            { name: 'Access-Control-Allow-Origin', value: '*' },
          ];
          return session.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders });
        }
        if (isPageItself && servers && url.startsWith(servers)) {
          const headers = Object.entries(request.headers).map(([name, value]) => ({ name, value }));
          headers.push({ name: 'Cookie', value: `${windowCookie.name}=${windowCookie.value}` });
          return session.send('Fetch.continueRequest', { requestId, headers });
        }
        return session.send('Fetch.continueRequest', { requestId });
      };
      answer().catch(() => {}); // the page is gone
    });
    await session.send('Fetch.enable', {
      patterns: [
        { urlPattern: '*', resourceType: 'Document' },
        ...schemes.map((name) => ({ urlPattern: `${name}:*` })),
        ...(servers ? [{ urlPattern: `${servers}*` }] : []),
      ],
    });
  }
}
