import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../errors';
import type { Browser } from './BrowserLink';
import { SiteRefused, siteOf } from './sites';

/** A page that loads for longer can be read all the same. */
const LOAD_MS = 20_000;
/** A script that holds on to the page for longer, without waiting for anything, is caught in a loop. */
const LONGEST_GRIP_MS = 10_000;
/** Some sites send each new visitor over another one, which sends him back. */
const DETOUR_MS = 3000;
/** Begins what the page itself answers when it is of a site that is not allowed. */
const REFUSED = 'refused: ';

interface Evaluated {
  result: { value?: unknown };
  exceptionDetails?: { text: string; exception?: { description?: string; value?: unknown } };
}

interface RunOptions {
  /** A page that it opens in another tab takes the place of this one. */
  followsPopups?: boolean;
}

/** One of the tabs that belong to the studio, in the user's browser. */
export class StudioTab {
  constructor(
    private readonly browser: Browser,
    private readonly name: string,
    readonly signal?: AbortSignal,
    /** The sites that may be read and touched, as `siteOf` names them; all without this. */
    private readonly sites?: readonly string[],
  ) {}

  /** A command of the browser's debugging protocol. */
  send<Answer>(method: string, params: object = {}, options: RunOptions = {}): Promise<Answer> {
    const command = { tab: this.name, method, params, ...options };
    return this.browser.ask('debug', command, this.signal) as Promise<Answer>;
  }

  /** Goes on in another tab and leaves this one to the user. */
  async leave(): Promise<void> {
    await this.browser.ask('leaveTab', { tab: this.name }, this.signal);
  }

  /** Resolves when the page is there, or has loaded for long enough to be read. */
  async open(address: string): Promise<{ url: string; title: string }> {
    const url = URL.canParse(address) ? new URL(address) : undefined;
    if (!url || !/^https?:$/.test(url.protocol)) {
      throw new Error(`Only web addresses (https://…) can be opened, not "${address}".`);
    }
    this.checkSite(url.href);
    const { errorText } = await this.send<{ errorText?: string }>('Page.navigate', { url: url.href });
    // What is downloaded, or answered with nothing, leaves the page as it was.
    if (errorText) throw new Error(`${url.href} could not be opened: ${errorText}`);
    const deadline = Date.now() + LOAD_MS;
    let strayedAt: number | undefined;
    while (true) {
      const page = await this.run(() => ({
        url: location.href,
        title: document.title,
        isLoading: document.readyState !== 'complete',
      })).catch((error) => {
        strayedAt = error instanceof SiteRefused ? (strayedAt ?? Date.now()) : undefined;
        // The page goes on to another one.
        if (Date.now() <= (strayedAt ? strayedAt + DETOUR_MS : deadline)) return undefined;
        // Short links lead to other sites, and only they know the page there.
        throw strayedAt ? new Error(`${messageOf(error)} Then open ${url.href} again.`) : error;
      });
      this.signal?.throwIfAborted();
      if (page && (!page.isLoading || Date.now() > deadline)) return { url: page.url, title: page.title };
      await sleep(100);
    }
  }

  /** Runs a function in the page. It travels as text: nothing outside the function may be named in it. */
  run<Args extends unknown[], Result>(
    work: (...args: Args) => Result | Promise<Result>,
    ...args: Args
  ): Promise<Result> {
    return this.runWith({}, work, ...args);
  }

  runWith<Args extends unknown[], Result>(
    options: RunOptions,
    work: (...args: Args) => Result | Promise<Result>,
    ...args: Args
  ): Promise<Result> {
    const expression = `(${work})(...${JSON.stringify(args)})`;
    return this.evaluate(expression, options) as Promise<Result>;
  }

  /** Runs the body of a function in the page, and answers what it returns. */
  runBody(code: string): Promise<unknown> {
    return this.evaluate(`(async function () {\n${code}\n})()`);
  }

  /**
   * For what the browser tells of a page without running anything in it: the page must be an allowed one, and the same
   * from beginning to end.
   */
  async whileHere<Result>(read: () => Promise<Result>): Promise<Result> {
    const before = await this.findDocument();
    const result = await read();
    if (before !== (await this.findDocument())) throw new Error('The page has just changed. Try again.');
    return result;
  }

  /** Each page that is opened has an id of its own. */
  private async findDocument(): Promise<string | undefined> {
    if (!this.sites) return undefined;
    const { frameTree } = await this.send<{ frameTree: { frame: { url: string; loaderId: string } } }>(
      'Page.getFrameTree',
    );
    this.checkSite(frameTree.frame.url);
    return frameTree.frame.loaderId;
  }

  private checkSite(address: string): void {
    const site = siteOf(address);
    if (this.sites && !(site && this.sites.includes(site))) throw new SiteRefused(site);
  }

  /**
   * Looked at in the page, in the same breath as what follows: between two commands it can become another one. Nothing
   * that a page could have replaced is used. It stands before the rest and around nothing, so no code gets past it.
   */
  private guard(): string {
    if (!this.sites) return '';
    const hosts = this.sites.flatMap((site) => [site, `www.${site}`]);
    const allowed = hosts.map((host) => `[${JSON.stringify(host)}]: 1`).join();
    return `if (!({ __proto__: null, ${allowed} })[location.host]) throw ${JSON.stringify(REFUSED)} + location.href;\n`;
  }

  private async evaluate(expression: string, options?: RunOptions): Promise<unknown> {
    const params = {
      expression: this.guard() + expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
      timeout: LONGEST_GRIP_MS,
    };
    const { result, exceptionDetails } = await this.send<Evaluated>('Runtime.evaluate', params, options);
    if (!exceptionDetails) return result.value;
    const { text, exception } = exceptionDetails;
    const thrown = exception?.value;
    if (this.sites && typeof thrown === 'string' && thrown.startsWith(REFUSED)) {
      throw new SiteRefused(siteOf(thrown.slice(REFUSED.length)));
    }
    // Where in our own script it happened helps nobody.
    const [reason = text] = (exception?.description ?? String(exception?.value ?? text)).split('\n');
    throw new Error(reason.replace(/^Error: /, ''));
  }
}
