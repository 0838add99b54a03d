/*
 * Films a page by asking a browser for one screenshot per frame over a DevTools session. Opening
 * launches the browser, sets the size of the view and loads the page; each frame then seeks, waits
 * and captures under the time limit of the page. The trial run gets its session the same way, but
 * loads no page and takes a single picture.
 */
import type { Browser, CDPSession } from 'puppeteer-core';
import type { Engine, FramePage, PageAddress, PageSize, PictureKind } from './Engine';
import { FilmPage } from './FilmPage';
import { launchBrowser } from './launchBrowser';

/** Ordinary screenshots, which every Chromium can take: each picture waits until the browser has drawn by itself. */
export function screenshots(program: string, scratch: string): Engine {
  return {
    name: 'screenshots',
    program,

    async open(address: PageAddress, size: PageSize, picture: PictureKind): Promise<FramePage> {
      const { browser, session } = await openPage(program, scratch, address);
      // Set before the page loads, so that its first layout already has the film's size; at scale
      // 1 a CSS pixel is a picture pixel.
      await session.send('Emulation.setDeviceMetricsOverride', {
        ...size,
        deviceScaleFactor: 1,
        mobile: false,
      });
      const page = new FilmPage(browser, session);
      await page.load(address, picture);
      return {
        frame: (time) =>
          page.withTimeLimit(async () => {
            // A picture taken before the wait has ended could still show the time of an earlier
            // frame.
            await page.seek(time);
            await page.evaluate('__film.drawn()');
            return capture(session, picture);
          }),
        volumes: (frames) => page.volumes(frames),
        close: () => page.close(),
      };
    },

    async tryOut() {
      const { browser, session } = await openPage(program, scratch);
      const page = new FilmPage(browser, session);
      try {
        await page.withTimeLimit(() => capture(session, { type: 'jpeg', quality: 80 }), 10_000);
      } finally {
        await page.close();
      }
    },
  };
}

async function openPage(
  program: string,
  scratch: string,
  allowed?: PageAddress,
): Promise<{ browser: Browser; session: CDPSession }> {
  const browser = await launchBrowser({ program, scratch, allowed });
  const target = await browser.waitForTarget((target) => target.type() === 'page');
  return { browser, session: await target.createCDPSession() };
}

async function capture(session: CDPSession, picture: PictureKind): Promise<Uint8Array> {
  const { data } = await session.send('Page.captureScreenshot', {
    format: picture.type,
    quality: picture.type === 'jpeg' ? picture.quality : undefined,
    optimizeForSpeed: true,
  });
  return Buffer.from(data, 'base64');
}
