/// <reference types="chrome" />
import { messageOf } from '../../errors';
import {
  type CommandName,
  type Commands,
  DEFAULT_PORT,
  EXTENSION_PATH,
  type FromExtension,
  prove,
  type ToExtension,
  WRONG_TOKEN,
} from '../protocol';

/** Set by the build when the server listens elsewhere. */
declare const SERVER_PORT: number | undefined;

/**
 * "refused" follows the server's close code for a wrong token, "away" any other close. It is also
 * the state before the first attempt.
 */
export type LinkState = 'noToken' | 'connecting' | 'linked' | 'refused' | 'away';

export type Answers = {
  [Name in CommandName]: (ask: Commands[Name]['ask']) => Promise<Commands[Name]['answer']>;
};

/** After these the alarm of the worker goes on trying. */
const RETRIES_MS = [1000, 2000, 3000, 5000, 8000];

/** The connection to the studio, which this end opens and opens again. */
export class StudioLink {
  private socket: WebSocket | undefined;
  private state: LinkState = 'away';
  /**
   * Goes back to zero once the server has proved itself, not when a socket merely opens. After the
   * fifth pause, of 8000 ms, the next close sets no timer.
   */
  private retries = 0;
  private readonly waiting = new Set<() => void>();

  constructor(private readonly answers: Answers) {}

  /** Does nothing while a connection stands or is being made. With a new token it begins anew. */
  async open({ anew = false } = {}): Promise<void> {
    if (this.socket && !anew) return;
    const { token } = await chrome.storage.local.get('token');
    // Another call may have made a socket while the token was being read; a second one would
    // replace it.
    if (this.socket && !anew) return;
    this.socket?.close();
    // The old socket's close event comes later and finds that it is no longer the current one, so
    // it neither changes the state nor starts a retry.
    this.socket = undefined;
    if (typeof token !== 'string' || !token) return this.turn('noToken');
    this.turn('connecting');
    const socket = new WebSocket(`ws://127.0.0.1:${SERVER_PORT ?? DEFAULT_PORT}${EXTENSION_PATH}`);
    this.socket = socket;
    const talk = this.talk(socket, token);
    socket.onmessage = ({ data }) => void talk(JSON.parse(data)).catch(() => socket.close());
    socket.onclose = ({ code }) => {
      if (this.socket !== socket) return;
      this.socket = undefined;
      // No timer here, since the same token would be refused again.
      if (code === WRONG_TOKEN) return this.turn('refused');
      this.turn('away');
      const pause = RETRIES_MS[this.retries];
      this.retries += 1;
      if (pause) setTimeout(() => void this.open(), pause);
    };
  }

  /** The state once it is settled. */
  async settled(): Promise<LinkState> {
    // Every turn wakes those who wait, also one to "connecting" when a new token begins anew,
    // hence the loop.
    while (this.state === 'connecting') await new Promise<void>((resolve) => this.waiting.add(resolve));
    return this.state;
  }

  private turn(state: LinkState): void {
    this.state = state;
    for (const resolve of this.waiting) resolve();
    this.waiting.clear();
  }

  /**
   * Each connection has its own challenge and its own progress, so nothing of an earlier handshake
   * counts for a later one.
   */
  private talk(socket: WebSocket, token: string) {
    const own = crypto.randomUUID();
    let challenges: { server: string; extension: string } | undefined;
    let isTrusted = false;
    const send = (message: FromExtension) => {
      // The socket may have closed while a command was at work; its answer is then dropped.
      if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
    };
    return async (message: ToExtension): Promise<void> => {
      if ('challenge' in message && !challenges) {
        // Set before the await, so that a second challenge arriving meanwhile is not answered but
        // closes the socket.
        challenges = { server: message.challenge, extension: own };
        send({ proof: await prove(token, 'extension', challenges), challenge: own });
      } else if ('proof' in message && challenges) {
        isTrusted = message.proof === (await prove(token, 'server', challenges));
        if (!isTrusted) return socket.close();
        this.retries = 0;
        this.turn('linked');
      } else if (!isTrusted) {
        // A command that comes before the server's proof ends the connection without being carried
        // out.
        socket.close();
      } else if ('command' in message) {
        const { id, command, ask } = message;
        // The types promise an answer for each command, but a newer server may send one that is
        // unknown here.
        const work = this.answers[command] as ((ask: unknown) => Promise<unknown>) | undefined;
        try {
          if (!work) throw new Error('The browser extension is too old. Download it anew in the settings.');
          // JSON leaves out undefined values, so a command without a result answers null to keep
          // the key.
          send({ id, answer: (await work(ask)) ?? null });
        } catch (error) {
          send({ id, error: messageOf(error) });
        }
      }
    };
  }
}
