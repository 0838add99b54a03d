import type { Browser, CDPSession } from 'puppeteer-core';
import { Problem } from '../Problem';
import type { FilmReadiness } from '../page/FilmRuntime';
import { endChild } from '../running';
import type { PageAddress, PictureKind } from './Engine';

/** A page that gives no frame for this long will give none. */
const FRAME_LIMIT_MS = 30_000;
const LOAD_LIMIT_MS = 60_000;

/** Frames that a page goes through in one answer. */
const VOLUMES_AT_ONCE = 300;

/** The film's page in one browser, however its pictures are taken. */
export class FilmPage {
  private readonly waiting = new Set<(reason: Error) => void>();
  private broken: Error | undefined;

  constructor(
    private readonly browser: Browser,
    private readonly session: CDPSession,
  ) {
    session.on('Inspector.targetCrashed', () => this.fail(new Error('the page crashed')));
    browser.on('disconnected', () => this.fail(new Error('the browser ended')));
  }

  private fail(reason: Error): void {
    this.broken ??= reason;
    for (const reject of this.waiting) reject(reason);
  }

  /** Resolves when the page can be filmed. One that cannot is closed. */
  async load(address: PageAddress, picture: PictureKind): Promise<void> {
    try {
      await this.open(address, picture);
    } catch (error) {
      await this.close();
      throw error;
    }
  }

  private async open(address: PageAddress, picture: PictureKind): Promise<void> {
    const { session } = this;
    const errors: string[] = [];
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) => {
      errors.push(exception?.description?.split('\n')[0] ?? text);
    });
    const loaded = new Promise((done) => session.once('Page.loadEventFired', done));
    let isOpen = false;
    session.on('Page.frameNavigated', ({ frame: { parentId, url, unreachableUrl = url } }) => {
      const isOurs = url.startsWith(address.origin);
      // The browser's own empty page may still be on its way.
      if (parentId || (!isOpen && !isOurs)) return;
      const what = isOurs ? 'loads itself anew' : `leaves for ${unreachableUrl}`;
      if (isOpen) this.fail(new Problem(`The page ${what}: in a film it must stay`));
      isOpen = true;
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Network.setCookie', {
        name: 'film',
        value: address.secret,
        url: address.origin,
        httpOnly: true,
        sameSite: 'Strict',
      }),
      // Only these pictures can be clear.
      picture.type === 'png' &&
        session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } }),
    ]);
    await this.withTimeLimit(async () => {
      const { errorText } = await session.send('Page.navigate', { url: `${address.origin}/` });
      if (errorText) throw new Error(`the page did not open (${errorText})`);
      await loaded;
    }, LOAD_LIMIT_MS);
    const { timelines, usesGsap, problem } = await this.withTimeLimit(
      () => this.evaluate<FilmReadiness>('__film.ready()'),
      LOAD_LIMIT_MS,
    );
    if (usesGsap && timelines.length === 0) {
      const cause = errors[0] ? `: ${errors[0]}` : '';
      throw new Problem(`The page uses GSAP but registers no timeline in window.__timelines${cause}`);
    }
    if (problem) throw new Problem(problem);
  }

  seek(time: number): Promise<void> {
    return this.evaluate(`__film.seek(${time})`);
  }

  async volumes(frames: number): Promise<Record<string, number[]>> {
    const all: Record<string, number[]> = {};
    for (let done = 0; done < frames; done += VOLUMES_AT_ONCE) {
      const count = Math.min(VOLUMES_AT_ONCE, frames - done);
      const next = await this.withTimeLimit(() =>
        this.evaluate<Record<string, number[]>>(`__film.volumes(${count})`),
      );
      for (const [media, levels] of Object.entries(next)) all[media] = [...(all[media] ?? []), ...levels];
    }
    return all;
  }

  async evaluate<Result = void>(expression: string): Promise<Result> {
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails;
      throw new Error(exception?.description?.split('\n')[0] ?? text);
    }
    return result.value as Result;
  }

  /** Fails when the work takes too long or the page breaks meanwhile. */
  withTimeLimit<Result>(work: () => Promise<Result>, limit = FRAME_LIMIT_MS): Promise<Result> {
    if (this.broken) return Promise.reject(this.broken);
    return new Promise<Result>((resolve, reject) => {
      const reason = `the page did not answer for ${limit / 1000} s`;
      // One that does not even open is not tried again: that takes as long each time.
      const late = (): void =>
        reject(
          limit === LOAD_LIMIT_MS ? new Problem(`The page cannot be filmed: ${reason}`) : new Error(reason),
        );
      const timer = setTimeout(late, limit);
      // Not a race with one lasting promise: that would hold every picture until the film's end.
      this.waiting.add(reject);
      work()
        .then(resolve, reject)
        .finally(() => {
          clearTimeout(timer);
          this.waiting.delete(reject);
        });
    });
  }

  async close(): Promise<void> {
    const child = this.browser.process();
    if (child && child.exitCode === null && child.signalCode === null) {
      const ended = new Promise((done) => child.once('exit', done));
      endChild(child);
      await ended;
    }
  }
}
