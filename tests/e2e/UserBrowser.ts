import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, launch, type Page } from 'puppeteer-core';
import { buildBrowserControl } from '../../platform/browser-control/build';
import { findBrowser } from '../../platform/desktop/browser/findBrowser';

const icon = join(import.meta.dirname, '../../resources/assets/tl-icon.png');

/** The browser in which the user reads his mail, with the studio's extension. Not the one that shows the studio. */
export class UserBrowser {
  private browser: Browser | undefined;
  private readonly profile = mkdtempSync(join(tmpdir(), 'user-browser-'));
  private readonly folder = mkdtempSync(join(tmpdir(), 'extension-'));

  /** `port` is where its extension looks for the studio; `args` are for the browser itself. */
  constructor(
    private readonly port: number,
    private readonly args: string[] = [],
  ) {}

  /** Also after it was closed: the profile stays. */
  async open(): Promise<void> {
    const folder = join(this.folder, 'browser-control');
    if (!this.browser) await buildBrowserControl(folder, { icon, port: this.port });
    this.browser = await launch({
      executablePath: findBrowser(),
      userDataDir: this.profile,
      pipe: true,
      enableExtensions: [join(folder, 'extension')],
      args: [...this.args, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
    });
  }

  async close(): Promise<void> {
    await this.browser?.close();
  }

  /** What the user does in the extension's popup. Resolves with what he reads there. */
  async connect(token: string): Promise<string> {
    const worker = await this.browser!.waitForTarget((target) => target.type() === 'service_worker');
    const popup = await this.browser!.newPage();
    await popup.goto(new URL('popup.html', worker.url()).href);
    const answer = () =>
      popup.waitForFunction(() => {
        const state = document.querySelector<HTMLElement>('#state')!;
        return state.dataset.state !== 'connecting' && state.textContent;
      });
    // It first says how things stood before.
    await answer();
    await popup.$eval('#state', (state) => state.replaceChildren());
    await popup.locator('#token').fill(token);
    await popup.locator('button').click();
    const text = String(await (await answer()).jsonValue());
    await popup.close();
    return text;
  }

  async newTab(address: string): Promise<Page> {
    const page = await this.browser!.newPage();
    await page.goto(address);
    return page;
  }

  /** The open page at an address. */
  async page(address: string): Promise<Page | undefined> {
    return (await this.browser!.pages()).find((page) => page.url() === address);
  }
}
