import type { Browser, CDPSession, Protocol } from 'puppeteer-core';
import type { Engine, FramePage, PageAddress, PageSize, PictureKind } from './Engine';
import { FilmPage } from './FilmPage';
import { launchBrowser } from './launchBrowser';

const SWITCHES = [
  '--enable-begin-frame-control',
  '--run-all-compositor-stages-before-draw',
  '--disable-new-content-rendering-timeout',
  '--disable-threaded-animation',
  '--disable-threaded-scrolling',
  '--disable-checker-imaging',
  '--disable-image-animation-resync',
];

/** The browser draws a frame when it is told to, and at no other time: quick, and never a half-drawn picture. */
export function frameControl(program: string, scratch: string): Engine {
  return {
    name: 'frame control',
    program,

    async open(address: PageAddress, size: PageSize, picture: PictureKind): Promise<FramePage> {
      const { browser, session, draw } = await openPage(program, scratch, size, address);
      const page = new FilmPage(browser, session);
      // Nothing in the page that waits for a frame moves by itself, so frames must come until it is ready.
      let isLoading = true;
      const loaded = page.load(address, picture).finally(() => {
        isLoading = false;
      });
      // A page that cannot be filmed is closed, and its frames fail with it: why, only `loaded` tells.
      loaded.catch(() => {});
      while (isLoading) await draw().catch(() => loaded);
      await loaded;
      let last: Buffer | undefined;
      let isMoving = false;
      return {
        frame: (time, always) =>
          page.withTimeLimit(async () => {
            await page.seek(time);
            // Drawing alone tells cheaply whether anything changed. While the film moves there is no need to ask.
            if (!isMoving && !always && !(await draw()).hasDamage) return 'unchanged';
            const copy = pictureOf(await draw(picture));
            const isSame = last?.equals(copy) ?? false;
            last = copy;
            isMoving = !isSame && !always;
            // Copying a picture makes the next frame look changed, so that one is drawn here.
            if (!isMoving) await draw();
            return isSame && !always ? 'unchanged' : copy;
          }),
        volumes: (frames) => page.volumes(frames),
        close: () => page.close(),
      };
    },

    async tryOut() {
      const { browser, session, draw } = await openPage(program, scratch, { width: 64, height: 64 });
      const page = new FilmPage(browser, session);
      try {
        await page.withTimeLimit(async () => {
          // The first frames of a page may come before it has a surface to draw on.
          while (!(await draw({ type: 'jpeg', quality: 80 })).screenshotData);
        }, 10_000);
      } finally {
        await page.close();
      }
    },
  };
}

interface DrawingPage {
  browser: Browser;
  session: CDPSession;
  draw(picture?: PictureKind): Promise<Protocol.HeadlessExperimental.BeginFrameResponse>;
}

async function openPage(
  program: string,
  scratch: string,
  size: PageSize,
  allowed?: PageAddress,
): Promise<DrawingPage> {
  const browser = await launchBrowser({ program, scratch, arguments: SWITCHES, allowed });
  const known = new Set(browser.targets());
  const connection = await browser.target().createCDPSession();
  await connection.send('Target.createTarget', {
    url: 'about:blank',
    ...size,
    enableBeginFrameControl: true,
  });
  const target = await browser.waitForTarget((target) => !known.has(target) && target.type() === 'page');
  const session = await target.createCDPSession();
  // Frame times must grow; they have nothing to do with the film's.
  let frameTimeTicks = 1000;
  return {
    browser,
    session,
    draw(picture) {
      frameTimeTicks += 16;
      const screenshot = picture && {
        format: picture.type,
        quality: picture.type === 'jpeg' ? picture.quality : undefined,
        optimizeForSpeed: true,
      };
      return session.send('HeadlessExperimental.beginFrame', { frameTimeTicks, interval: 16, screenshot });
    },
  };
}

function pictureOf({ screenshotData }: Protocol.HeadlessExperimental.BeginFrameResponse): Buffer {
  if (!screenshotData) throw new Error('the browser gave no picture');
  return Buffer.from(screenshotData, 'base64');
}
