import type { Protocol } from 'puppeteer-core';
import type { Bounds, WindowOptions } from './Window';

const RESIZE_PAUSE_MS = 300;

/** Where a window lies, or will lie again when it is hidden. */
export class WindowPlace {
  private place: Pick<WindowOptions, keyof Bounds>;
  private minimized = false;
  private resizePause: NodeJS.Timeout | undefined;

  constructor(
    private readonly options: WindowOptions,
    /** Moves what the browser shows, if anything. */
    private readonly move: (bounds: Protocol.Browser.Bounds) => Promise<void>,
  ) {
    const { x, y, width, height } = options;
    this.place = { x, y, width, height };
  }

  get bounds(): Bounds {
    const { x = 0, y = 0, width, height } = this.place;
    return { x, y, width, height };
  }

  async change(bounds: Partial<Bounds>): Promise<void> {
    this.place = { ...this.place, ...bounds };
    await this.apply();
  }

  apply(): Promise<void> {
    const { x: left, y: top, width, height } = this.place;
    return this.move({ left, top, width, height });
  }

  async restore(): Promise<void> {
    if (this.minimized) await this.move({ windowState: 'normal' });
    this.minimized = false;
  }

  /** Takes down what the user did to the window. */
  note(bounds: Bounds, minimized: boolean): void {
    this.minimized = minimized;
    if (!minimized) this.place = bounds;
    const { minWidth = 0, minHeight = 0 } = this.options;
    if (bounds.width >= minWidth && bounds.height >= minHeight) return;
    // The browser knows no smallest size, so the window grows back once the user lets go.
    clearTimeout(this.resizePause);
    this.resizePause = setTimeout(() => {
      const { width, height } = this.place;
      const enough = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) };
      this.change(enough).catch(() => {});
    }, RESIZE_PAUSE_MS).unref();
  }
}
