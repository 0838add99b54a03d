/**
 * Pictures on their way from several browsers to one encoder: put in any order, taken in film order.
 * Whoever is too far ahead of the film waits, so that memory stays level however long the film is.
 */
export class FilmStrip<Picture> {
  private readonly pictures = new Map<number, Picture>();
  private next = 0;
  private waiting: (() => void)[] = [];
  private failure: unknown;

  constructor(private readonly reach: number) {}

  /** Resolves when `frame` is near enough to the film's present end. */
  async roomFor(frame: number): Promise<void> {
    while (frame >= this.next + this.reach) await this.change();
  }

  put(frame: number, picture: Picture): void {
    this.pictures.set(frame, picture);
    if (frame === this.next) this.wake();
  }

  async take(): Promise<Picture> {
    while (!this.pictures.has(this.next)) await this.change();
    const picture = this.pictures.get(this.next) as Picture;
    this.pictures.delete(this.next++);
    this.wake();
    return picture;
  }

  /** Ends every wait, present and future, with an error. */
  fail(error: unknown): void {
    this.failure ??= error;
    this.wake();
  }

  private async change(): Promise<void> {
    if (this.failure) throw this.failure;
    await new Promise<void>((resolve) => this.waiting.push(resolve));
    if (this.failure) throw this.failure;
  }

  private wake(): void {
    const waiting = this.waiting;
    this.waiting = [];
    for (const resolve of waiting) resolve();
  }
}
