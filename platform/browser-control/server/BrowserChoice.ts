import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { messageOf } from '../../errors';
import { writeJsonAtomic } from '../../files';

/** So a link ends when the user presses "Connect" in the extension. That of a browser which is closed ends with 1001. */
const PRESSED = 1005;
/** After the press the extension is back at once. */
const RETURN_MS = 2000;

/** A browser as the server knows it: by the cookie that it brings. */
export interface Visitor {
  id: string;
  /** It has brought none. */
  isNew: boolean;
}

/** Which of the user's browsers publishes: the one in which he has pressed "Connect" last. */
export class BrowserChoice {
  /** Null when nobody knows any more; absent until the first browser comes. */
  private chosen: string | null | undefined;
  private returning: { id: string; until: number } | undefined;
  /** Who of them is let in the next time has been given the right token: by hand. */
  private readonly turnedAway = new Set<string>();
  private saved = Promise.resolve();

  /** `file` keeps the choice for the next server. */
  constructor(private readonly file?: string) {
    this.chosen = file && read(file);
  }

  get id(): string | undefined {
    return this.chosen ?? undefined;
  }

  /** Only another press will tell. */
  get isLost(): boolean {
    return this.chosen === null;
  }

  recognize(cookie: string | undefined): Visitor {
    const { returning } = this;
    const isReturning =
      returning && Date.now() < returning.until && (cookie ?? returning.id) === returning.id;
    if (isReturning) this.returning = undefined;
    // Some browsers keep no cookies.
    if (isReturning && !cookie) return { id: returning.id, isNew: false };
    return { id: cookie ?? randomUUID(), isNew: !cookie };
  }

  linked({ id, isNew }: Visitor): void {
    const isFirst = this.chosen === undefined;
    if (this.turnedAway.delete(id) || (isFirst && isNew)) this.choose(id);
    // Was it connected by hand, or has it lost its cookie? And whose choice was lost?
    else if (isFirst || isNew) this.choose(null);
  }

  /** A link has ended, which stood or was still being made. */
  left({ id }: Visitor, code: number, wasLinked: boolean): void {
    if (code !== PRESSED) return;
    this.returning = { id, until: Date.now() + RETURN_MS };
    if (wasLinked) this.choose(id);
    else this.turnedAway.add(id);
  }

  refused({ id }: Visitor): void {
    this.turnedAway.add(id);
  }

  private choose(id: string | null): void {
    if (id === this.chosen) return;
    this.chosen = id;
    const { file } = this;
    if (!file) return;
    this.saved = this.saved
      .then(() => writeJsonAtomic(file, { chosen: this.chosen }))
      .catch((error) => console.error('The chosen browser is not kept:', messageOf(error)));
  }
}

function read(file: string): string | null | undefined {
  try {
    const { chosen } = JSON.parse(readFileSync(file, 'utf8'));
    return typeof chosen === 'string' ? chosen : null;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? undefined : null;
  }
}
