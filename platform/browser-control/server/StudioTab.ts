import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserLink } from './BrowserLink';

/** A page that loads for longer can be read all the same. */
const LOAD_MS = 20_000;
/** A script that holds on to the page for longer, without waiting for anything, is caught in a loop. */
const LONGEST_GRIP_MS = 10_000;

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
    private readonly browser: BrowserLink,
    private readonly name: string,
    readonly signal?: AbortSignal,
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
    const { errorText } = await this.send<{ errorText?: string }>('Page.navigate', { url: url.href });
    // What is downloaded, or answered with nothing, leaves the page as it was.
    if (errorText) throw new Error(`${url.href} could not be opened: ${errorText}`);
    const deadline = Date.now() + LOAD_MS;
    while (true) {
      const page = await this.run(() => ({
        url: location.href,
        title: document.title,
        isLoading: document.readyState !== 'complete',
      })).catch((error) => {
        // The page goes on to another one.
        if (Date.now() > deadline) throw error;
        return undefined;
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

  private async evaluate(expression: string, options?: RunOptions): Promise<unknown> {
    const params = {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
      timeout: LONGEST_GRIP_MS,
    };
    const { result, exceptionDetails } = await this.send<Evaluated>('Runtime.evaluate', params, options);
    if (!exceptionDetails) return result.value;
    const { text, exception } = exceptionDetails;
    // Where in our own script it happened helps nobody.
    const [reason = text] = (exception?.description ?? String(exception?.value ?? text)).split('\n');
    throw new Error(reason.replace(/^Error: /, ''));
  }
}
