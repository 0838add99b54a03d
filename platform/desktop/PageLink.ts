import { setTimeout as sleep } from 'node:timers/promises';
import type { WebSocket } from 'ws';
import { messageOf } from '../errors';
import type { Ipc, Requester } from './Ipc';
import { createCodec, type Frame } from './page/createCodec';
import { SentLists } from './SentLists';

const codec = createCodec();

/** How long a window that closes waits for the last requests of its page. */
const LAST_WORDS_MS = 10_000;
/** A page that takes longer to say good-bye hangs. */
const GOODBYE_MS = 5000;

/** The code by which a socket is closed for what it carried. */
const UNREADABLE = 1007;

/** What a page asks of the layer itself rather than of the application. */
export type ShellRequests = Record<string, (...payload: never[]) => unknown>;

/** One load of a page. It outlives its socket until everything it had to say has come. */
class PageVisit {
  socket: WebSocket | undefined;
  readonly owed = new Set<number>();
  /** Nobody waits for what it owes any more; it is heard all the same. */
  givenUp = false;
  /** All requests up to this number have come, and those others. */
  private heardUpTo = 0;
  private readonly heard = new Set<number>();

  hasHeard(id: number): boolean {
    return id <= this.heardUpTo || this.heard.has(id);
  }

  /** Most come in order. What a page says in words may come later than the next request on its socket. */
  hear(id: number): void {
    this.owed.delete(id);
    this.heard.add(id);
    while (this.heard.delete(this.heardUpTo + 1)) this.heardUpTo++;
  }
}

/** The messages of one window: requests paired with answers, and events in order. */
export class PageLink {
  private socket: WebSocket | undefined;
  private sentLists = new SentLists();
  /** All of them: some of its last words come after the end of its socket, and may come twice. */
  private readonly visits = new Map<string, PageVisit>();
  private readonly waiting = new Set<() => void>();
  /** What pages asked for as they went and is still being done: texts to save, as a rule. */
  private readonly lastWorks = new Set<Promise<unknown>>();
  private isTakingLeave = false;
  private goodbyeSaid = () => {};

  constructor(
    private readonly ipc: Ipc,
    private readonly requester: Requester,
    private readonly shell: ShellRequests,
  ) {}

  get isConnected(): boolean {
    return this.socket !== undefined;
  }

  connect(visitId: string, socket: WebSocket): void {
    const visit = this.visitOf(visitId);
    visit.socket = this.socket = socket;
    this.sentLists = new SentLists();
    this.isTakingLeave = false;
    socket.on('message', (data: Buffer, isBinary) => {
      const frame = isBinary ? (data as Frame) : data.toString();
      try {
        this.receive(visit, frame);
      } catch {
        // Nothing that comes after it would be heard. The page connects anew, and asks again what it needs.
        socket.close(UNREADABLE);
      }
    });
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      if (visit.socket === socket) visit.socket = undefined;
      if (this.socket === socket) this.socket = undefined;
      this.goodbyeSaid();
      this.checkSilence();
    });
  }

  /** What a page posted while it went, because its socket might not have carried it any more. */
  receivePost(visitId: string, body: Uint8Array): void {
    // A text frame begins with a digit, where a frame with bytes has its length.
    const isText = body[0] === 0x30 || body[0] === 0x31;
    this.receiveLast(visitId, isText ? new TextDecoder().decode(body) : (body as Frame));
  }

  /**
   * The same from a page that is being closed. What it posts as well may come later or never. It may also stay, and then
   * has its answers.
   */
  receiveWords(words: string): void {
    const [visitId = ''] = words.split(' ', 1);
    const frame = words.slice(visitId.length + 1);
    // In base64 that length begins with a letter.
    this.receiveLast(visitId, /^[01]/.test(frame) ? frame : (Buffer.from(frame, 'base64') as Frame));
  }

  private receiveLast(visitId: string, frame: Frame): void {
    const visit = this.visits.get(visitId);
    if (visit) this.receive(visit, frame, true);
    this.checkSilence();
  }

  /** Drops the message when no page is there to hear it. */
  send(kind: string, ...payload: unknown[]): void {
    this.socket?.send(codec.encode([kind, ...payload]));
  }

  /** The same for an event of the application. */
  sendEvent(channel: string, payload: unknown): void {
    const short = this.socket && this.sentLists.shorten(channel, payload);
    if (short) this.send('change', channel, ...short);
    else this.send('event', channel, payload);
  }

  /** Lets the page say all it has to say before it is closed: from then on the browser gives it half a second. */
  async goodbye(): Promise<void> {
    if (!this.socket) return;
    const said = new Promise<void>((resolve) => {
      this.goodbyeSaid = resolve;
    });
    this.isTakingLeave = true;
    this.send('goodbye');
    await Promise.race([said, sleep(GOODBYE_MS, undefined, { ref: false })]);
  }

  /** Resolves when the page has gone and its last requests are done, or take too long. */
  async silence(): Promise<void> {
    if (this.isSilent()) return;
    await new Promise<void>((resolve) => {
      const done = () => {
        clearTimeout(timer);
        this.waiting.delete(done);
        resolve();
      };
      const timer = setTimeout(() => {
        for (const visit of this.visits.values()) visit.givenUp = !visit.socket;
        this.lastWorks.clear();
        done();
      }, LAST_WORDS_MS);
      this.waiting.add(done);
    });
  }

  private isSilent(): boolean {
    const isHeard = [...this.visits.values()].every(({ owed, givenUp }) => givenUp || owed.size === 0);
    return !this.socket && isHeard && this.lastWorks.size === 0;
  }

  private checkSilence(): void {
    if (this.isSilent()) for (const done of [...this.waiting]) done();
  }

  private visitOf(id: string): PageVisit {
    const visit = this.visits.get(id) ?? new PageVisit();
    this.visits.set(id, visit);
    return visit;
  }

  private receive(visit: PageVisit, frame: Frame, isLast = this.isTakingLeave): void {
    const [id, channel, ...payload] = codec.decode(frame) as [number, string, ...unknown[]];
    if (channel === '~leaving') {
      for (const late of payload as number[]) {
        if (!visit.hasHeard(late)) visit.owed.add(late);
      }
      return;
    }
    if (channel === '~goodbye') {
      this.goodbyeSaid();
      return;
    }
    if (id > 0) {
      // A request that was under way when the page went comes twice.
      if (visit.hasHeard(id)) return;
      visit.hear(id);
    }
    const work = this.answer(channel, payload).then(
      (value) => id > 0 && this.reply(visit.socket, 'answer', id, value),
      (error) => id > 0 && this.reply(visit.socket, 'error', id, messageOf(error)),
    );
    if (id === 0 || !isLast) return;
    this.lastWorks.add(work);
    void work.then(() => {
      this.lastWorks.delete(work);
      this.checkSilence();
    });
  }

  private async answer(channel: string, payload: unknown[]): Promise<unknown> {
    if (Object.hasOwn(this.shell, channel)) return await this.shell[channel]!(...(payload as never[]));
    return await this.ipc.invoke(this.requester, channel, ...payload);
  }

  private reply(socket: WebSocket | undefined, kind: string, id: number, value: unknown): void {
    if (socket?.readyState !== socket?.OPEN) return;
    let frame: Frame;
    try {
      frame = codec.encode([kind, id, value]);
    } catch (error) {
      frame = codec.encode(['error', id, `The answer cannot be sent: ${messageOf(error)}`]);
    }
    socket?.send(frame);
  }
}
