import { rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ServerCookie } from '../Window';
import { type BrowserOptions, type BrowserPage, BrowserProcess } from './BrowserProcess';

interface Apart {
  browser: BrowserProcess;
  /** Its profile's folder is named by it. */
  slot: number;
}

/**
 * Pages of other local servers, such as previews, may run the code of a stranger. Each gets a browser of its own that
 * reaches nothing but its server. No single switch holds there: a relay over TCP passes the one for calls between
 * browsers, and a link that only prepares a connection passes the policy of the page.
 */
export class ApartBrowsers {
  private readonly running = new Set<Apart>();
  private readonly byPage = new Map<string, Apart>();

  constructor(
    private readonly options: Pick<BrowserOptions, 'program' | 'headless' | 'debuggingPort' | 'log'> & {
      /** For the profiles, which last as long as their pages. */
      folder: string;
      onPageGone(id: string): void;
    },
  ) {}

  async openPage(address: string, cookie?: ServerCookie): Promise<BrowserPage> {
    const apart = this.start(new URL(address));
    try {
      if (cookie) {
        const own = { ...cookie, url: address, httpOnly: true, sameSite: 'Strict' as const };
        await (await apart.browser.connection()).send('Storage.setCookies', { cookies: [own] });
      }
      const page = await apart.browser.openPage(address);
      this.byPage.set(page.id, apart);
      return page;
    } catch (error) {
      await this.end(apart);
      throw error;
    }
  }

  /** The browser that shows a page; nothing for pages of the program. */
  browserOf({ id }: Pick<BrowserPage, 'id'>): BrowserProcess | undefined {
    return this.byPage.get(id)?.browser;
  }

  async closePage({ id }: Pick<BrowserPage, 'id'>): Promise<void> {
    const apart = this.byPage.get(id);
    this.byPage.delete(id);
    if (apart) await this.end(apart);
  }

  async endAll(): Promise<void> {
    await Promise.all([...this.running].map((apart) => this.end(apart)));
  }

  /** For when this process has no time left. */
  kill(): void {
    for (const { browser, slot } of this.running) {
      browser.kill();
      rmSync(this.profileOf(slot), { recursive: true, force: true, maxRetries: 3 });
    }
  }

  private start({ protocol, port }: URL): Apart {
    const { folder: _, onPageGone, ...options } = this.options;
    const slots = new Set([...this.running].map(({ slot }) => slot));
    let slot = 1;
    while (slots.has(slot)) slot++;
    const profile = this.profileOf(slot);
    // A killed program leaves its own behind, with what an earlier page has stored.
    rmSync(profile, { recursive: true, force: true, maxRetries: 3 });

    const names = ['localhost', '127.0.0.1', '[::1]'];
    const own = names.map((name) => `${name}:${port || (protocol === 'https:' ? 443 : 80)}`);
    const ended = () => {
      for (const [id, { browser }] of this.byPage) {
        if (browser !== apart.browser) continue;
        this.byPage.delete(id);
        onPageGone(id);
      }
      void this.end(apart);
    };
    const browser = new BrowserProcess({
      ...options,
      profile,
      switches: [
        // Whatever else a page asks for goes to its own server as a proxy, and that fetches nothing.
        `--proxy-server=http://${own[1]}`,
        `--proxy-bypass-list=<-loopback>;${own.join(';')}`,
        // Nor does a name leave this machine.
        '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE [::1]',
        // The name of the switch in ordinary browsers, and in those without windows.
        '--webrtc-ip-handling-policy=disable_non_proxied_udp',
        '--force-webrtc-ip-handling-policy=disable_non_proxied_udp',
        '--disable-quic',
      ],
      // An address can carry something out, too.
      onPopup: () => {},
      onOwnPage: () => {},
      onPageGone: (id) => {
        if (!this.byPage.has(id)) return;
        onPageGone(id);
        void this.closePage({ id });
      },
      onCrash: ended,
      onQuit: ended,
    });
    const apart = { browser, slot };
    this.running.add(apart);
    return apart;
  }

  private async end(apart: Apart): Promise<void> {
    await apart.browser.end();
    if (!this.running.delete(apart)) return;
    await rm(this.profileOf(apart.slot), { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }

  private profileOf(slot: number): string {
    return join(this.options.folder, `preview-${slot}`);
  }
}
