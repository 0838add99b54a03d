import { randomBytes } from 'node:crypto';
import type { BrowserPage } from './browser/BrowserProcess';
import { Emitter } from './Emitter';
import type { Requester } from './Ipc';
import { PageLink } from './PageLink';
import { PageLoad } from './PageLoad';
import { pathsOfFiles } from './pathsOfFiles';
import { PAGE_ORIGIN } from './server/PageServer';
import type { Bounds, ServerCookie, Window, WindowEvents, WindowOptions } from './Window';
import type { LayerPage, WindowHost } from './WindowHost';
import { WindowPlace } from './WindowPlace';

const NOTICE_MS = 5000;
/** A page that takes longer to answer hangs, also on a busy machine. */
const HANGS_MS = 20_000;
/** How long such a page may take to go, once it can. */
const GOES_MS = 3000;

/**
 * While a window is hidden there is no page behind it: the browser has no hidden windows, so "hide" closes it
 * and "show" opens it again where it was.
 */
export class DesktopWindow implements Window {
  readonly contents: Requester;
  isFocused = false;
  /** What the browser shows; nothing while the window is hidden. */
  page: BrowserPage | undefined;
  private readonly events = new Emitter<WindowEvents>();
  private readonly link: PageLink;
  private readonly filesKey = `files-${randomBytes(8).toString('hex')}`;
  private readonly lastWordsKey = `words-${randomBytes(8).toString('hex')}`;
  private address = '';
  private cookie?: ServerCookie;
  private readonly loading = new PageLoad();
  private wanted = false;
  /** The user wants the window, and its page hangs. */
  private isMissed = false;
  private visible = false;
  private destroyed = false;
  private readonly place: WindowPlace;
  private title: string | undefined;
  private badge: Uint8Array | undefined;
  private readonly notices = new Map<string, (problem?: string) => void>();
  /** Opening, hiding and closing come one after the other. */
  private work: Promise<unknown> = Promise.resolve();

  constructor(
    id: number,
    private readonly options: WindowOptions,
    private readonly host: WindowHost,
    private readonly layerPage?: LayerPage,
  ) {
    this.place = new WindowPlace(options, async (bounds) => {
      if (this.page) await host.placePage(this.page, bounds);
    });
    this.title = options.title;
    this.contents = {
      id,
      isDestroyed: () => this.destroyed,
      send: (channel, payload) => this.send(channel, payload),
      onDestroyed: (listener) => this.on('closed', listener),
    };
    this.link = new PageLink(host.ipc, this.contents, {
      '~loaded': () => this.hasLoaded(),
      '~openOutside': (address: string) => host.openOutside(address),
      '~paths': (batch: number) => this.pathsOf(batch),
      '~state': (bounds: Bounds, focused: boolean, minimized: boolean) => {
        this.place.note(bounds, minimized);
        this.noteFocus(focused);
      },
      '~noticed': (id: string, problem?: string) => {
        this.notices.get(id)?.(problem);
        this.notices.delete(id);
      },
      ...layerPage?.requests,
    });
  }

  get isLayerPage(): boolean {
    return this.layerPage !== undefined;
  }

  get isConnected(): boolean {
    return this.link.isConnected;
  }

  on<E extends keyof WindowEvents>(event: E, listener: (event: WindowEvents[E]) => void): () => void {
    return this.events.on(event, listener);
  }

  loadRoute(route = ''): Promise<void> {
    return this.load(`${PAGE_ORIGIN}/${route && `#${route}`}`);
  }

  loadAddress(address: string, cookie?: ServerCookie): Promise<void> {
    this.cookie = cookie;
    return this.load(new URL(address).href);
  }

  loadLayerPage(name: string): Promise<void> {
    return this.load(`${PAGE_ORIGIN}/~shell/${name}`);
  }

  reload(): Promise<void> {
    return this.load(this.address);
  }

  show(): Promise<void> {
    this.wanted = true;
    return this.inTurn(() => this.settle());
  }

  hide(): Promise<void> {
    this.wanted = false;
    return this.inTurn(() => this.settle());
  }

  async focus(): Promise<void> {
    await this.show();
    await this.restore();
    const { page } = this;
    await page?.session.send('Page.bringToFront').catch(() => {}); // closed meanwhile
    if (page) await this.endHanging(page);
  }

  restore(): Promise<void> {
    return this.place.restore();
  }

  close(): Promise<void> {
    if (this.host.isQuitting) this.loading.fail(new Error('The program is quitting'));
    return this.inTurn(async () => {
      if (this.destroyed || !this.mayClose()) return;
      await this.vanish();
      this.end();
    });
  }

  destroy(): Promise<void> {
    this.loading.fail(new Error('The window was closed'));
    return this.inTurn(async () => {
      if (this.destroyed) return;
      await this.vanish();
      this.end();
    });
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  isVisible(): boolean {
    return this.visible;
  }

  getBounds(): Bounds {
    return this.place.bounds;
  }

  setBounds(bounds: Partial<Bounds>): Promise<void> {
    return this.place.change(bounds);
  }

  setTitle(title: string): void {
    this.title = title;
    this.link.send('title', title);
  }

  setBadge(png: Uint8Array | undefined): void {
    this.badge = png;
    this.link.send('badge', png);
  }

  send(channel: string, payload?: unknown): void {
    this.link.sendEvent(channel, payload);
  }

  /** Lets the page show a notice of the system, since the browser knows how on every one. */
  async notify(id: string, notice: { title: string; body: string; silent: boolean }, click?: () => void) {
    if (click) this.host.onNoticeClick(id, click);
    const problem = await new Promise<string | undefined>((resolve) => {
      this.notices.set(id, resolve);
      this.link.send('notice', id, notice);
      setTimeout(resolve, NOTICE_MS, 'The notification was not shown').unref();
    });
    if (problem) throw new Error(problem);
  }

  /** The browser closed a page, by the user's wish when it is still ours. */
  pageGone(id: string): void {
    if (this.page?.id !== id) return;
    this.page = undefined;
    // Whoever closes a window while it is loading does not want it: nothing has failed.
    this.loading.done();
    void this.inTurn(() => this.link.silence());
    // Not after the page's last words: whoever wants the window again meanwhile must not be overruled.
    if (this.mayClose()) this.end();
    // Kept by a listener, it comes back unless that listener hid it.
    else {
      this.wanted ||= this.isMissed;
      this.isMissed = false;
      this.comeBack();
    }
  }

  /** The browser went down with every page. */
  browserGone(): void {
    if (!this.page) return;
    this.page = undefined;
    this.loading.fail(new Error('The browser ended while the window was loading'));
    this.comeBack();
  }

  private comeBack(): void {
    this.inTurn(() => this.settle()).catch((error) => {
      if (!this.host.isQuitting) this.host.log(`A window did not come back: ${error}`);
    });
  }

  private async load(address: string): Promise<void> {
    await this.inTurn(async () => {
      if (this.destroyed) throw new Error('The window is closed');
      const isElsewhere = this.page && new URL(address).origin !== new URL(this.address).origin;
      // The rules and the bridge belong to the page that a window was opened with.
      if (isElsewhere) await this.vanish();
      this.address = address;
      this.wanted = true;
      const { page } = this;
      if (!page) return this.settle();
      const loaded = this.loading.next();
      if (this.isOwnPage()) {
        // Going to another fragment alone would not load the page anew.
        const expression = `history.replaceState(null, '', ${JSON.stringify(address)}); location.reload()`;
        await page.session.send('Runtime.evaluate', { expression });
      } else {
        await page.session.send('Page.navigate', { url: address });
      }
      await loaded;
    });
  }

  /** Brings what is to be seen and what is seen together. */
  private async settle(): Promise<void> {
    if (this.destroyed || !this.address) return;
    if (this.wanted && !this.page) await this.appear();
    if (!this.wanted && this.page) await this.vanish();
    if (this.visible === this.wanted) return;
    this.visible = this.wanted;
    this.events.emit(this.visible ? 'show' : 'hide', undefined);
  }

  private async appear(): Promise<void> {
    // A quit breaks off the loads that it finds under way, and would wait for one that begins later.
    if (this.host.isQuitting) throw new Error('The program is quitting');
    const loaded = this.loading.next();
    this.host
      .openPage(this.address, (page) => this.prepare(page), this.cookie)
      .catch((error) => this.loading.fail(error));
    await loaded;
  }

  private async prepare(page: BrowserPage): Promise<void> {
    const { session, id } = page;
    const { filesKey, lastWordsKey } = this;
    if (!this.loading.isAwaited) throw new Error('Nobody waits for the window any more');
    this.page = page;
    const noteAddress = (frameId: string, address: string) => {
      if (frameId === id && address !== 'about:blank') this.address = address;
    };
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => noteAddress(frameId, url));
    session.on('Page.loadEventFired', () => {
      if (!this.isOwnPage()) this.hasLoaded();
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // Whether a window may close is for the main process to say.
      if (type === 'beforeunload')
        session.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {});
    });
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === lastWordsKey) this.link.receiveWords(payload);
    });
    session.on('Inspector.targetCrashed', () => {
      this.host.log('The page of a window crashed and is loaded again');
      session.send('Page.navigate', { url: this.address }).catch(() => {});
    });
    const source = this.isOwnPage()
      ? this.host.scriptFor(this.link, { filesKey, lastWordsKey, title: this.title }, this.layerPage?.script)
      : '';
    // Else a dark window is white until its page draws.
    const color = colorOf(this.options.backgroundColor);
    await Promise.all([
      session.send('Page.enable'),
      // Without it, a page that is loaded anew would lose the function.
      this.isOwnPage() && session.send('Runtime.enable'),
      this.isOwnPage() && session.send('Runtime.addBinding', { name: lastWordsKey }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      color && session.send('Emulation.setDefaultBackgroundColorOverride', { color }),
      this.host.watchRequests(page, this.isOwnPage(), (to) => this.mayVisit(to)),
      this.place.apply(),
      session.send('Runtime.runIfWaitingForDebugger'),
    ]);
    if (!this.isOwnPage()) await this.noticeLoaded(page);
  }

  /** Nobody holds back the page of another server: it may have loaded before its events were heard. */
  private async noticeLoaded({ session }: BrowserPage): Promise<void> {
    const expression = `location.href !== 'about:blank' && document.readyState === 'complete'`;
    const answer = await session.send('Runtime.evaluate', { expression }).catch(() => undefined);
    if (answer?.result.value) this.hasLoaded();
  }

  /**
   * Ends the script of a page that does not answer. The browser keeps a window that the user has closed until its page
   * has had its say: such a one then goes, with what was typed in it, and comes anew.
   */
  private async endHanging({ session }: BrowserPage): Promise<void> {
    const answers = (expression: string) =>
      session.send('Runtime.evaluate', { expression, awaitPromise: true }).then(
        () => true,
        () => false, // it has gone
      );
    const timer = setInterval(() => {
      if (!this.isMissed) this.host.log('The page of a window hangs: its script is ended');
      this.isMissed = true;
      session.send('Runtime.terminateExecution').catch(() => {});
    }, HANGS_MS);
    await answers('0');
    clearInterval(timer);
    // One that was closed still answers before it goes.
    const stays =
      this.isMissed && (await answers(`new Promise((resolve) => setTimeout(resolve, ${GOES_MS}))`));
    if (stays) this.isMissed = false;
  }

  private async vanish(): Promise<void> {
    if (this.page) await this.link.goodbye();
    const { page } = this;
    // No longer ours: its end is not the user's doing.
    this.page = undefined;
    this.isFocused = false;
    if (page) await this.host.closePage(page);
    await this.link.silence();
  }

  private end(): void {
    // The user may close a window that the program is closing.
    if (this.destroyed) return;
    this.destroyed = true;
    this.wanted = this.visible = this.isFocused = false;
    this.events.emit('closed', undefined);
    // In its turn, since the host takes the page's last words until then.
    void this.inTurn(async () => this.host.forget(this, this.link));
  }

  private mayClose(): boolean {
    let kept = false;
    this.events.emit('close', {
      cancel: () => {
        kept = true;
      },
    });
    return !kept || this.host.isQuitting;
  }

  private hasLoaded(): void {
    this.isMissed = false;
    if (this.badge) this.link.send('badge', this.badge);
    this.loading.done();
  }

  private noteFocus(focused: boolean): void {
    // A page that is being closed says so with its last word, and may still have the focus then.
    const gained = focused && !this.isFocused && this.page !== undefined;
    this.isFocused = focused && this.page !== undefined;
    if (gained) this.events.emit('focus', undefined);
  }

  private isOwnPage(): boolean {
    return this.address.startsWith(`${PAGE_ORIGIN}/`);
  }

  /** A page stays where it is: the program's own page at its one path, another server's on that server. */
  private mayVisit(address: string): boolean {
    const from = new URL(this.address);
    const to = new URL(address);
    return from.origin === to.origin && (!this.isOwnPage() || from.pathname === to.pathname);
  }

  /** Where the files lie that the user picked or dropped. */
  private async pathsOf(batch: number): Promise<string[]> {
    if (!this.page) return [];
    const paths = await pathsOfFiles(this.page.session, `window[${JSON.stringify(this.filesKey)}](${batch})`);
    this.host.filesPicked(paths.filter((path) => path !== ''));
    return paths;
  }

  private inTurn<T>(task: () => Promise<T>): Promise<T> {
    const done = this.work.then(task);
    this.work = done.catch(() => undefined);
    return done;
  }
}

/** "#232428" as the browser wants it. */
function colorOf(text: string | undefined): { r: number; g: number; b: number } | undefined {
  const [r, g, b] =
    /^#(..)(..)(..)$/
      .exec(text ?? '')
      ?.slice(1)
      .map((part) => Number.parseInt(part, 16)) ?? [];
  return r === undefined ? undefined : { r, g: g!, b: b! };
}
