import { randomUUID } from 'node:crypto';
import type { WebSocket } from 'ws';
import {
  type CommandName,
  type Commands,
  type FromExtension,
  prove,
  type ToExtension,
  WRONG_TOKEN,
} from '../protocol';

/** Half of what the browser grants a silent worker. */
const SIGN_OF_LIFE_MS = 15_000;
/** The time to show that one knows the token. */
const PROOF_MS = 10_000;
/** After a restart of either side the extension is back soon: a call waits that long. */
const PATIENCE_MS = 3000;

interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

/** The way to the user's browser, through the extension there. */
export class BrowserLink {
  /** Those linked now, the newest last. The extension may be in several browsers; the newest is asked. */
  private readonly linked: { socket: WebSocket; waiting: Map<number, Waiting> }[] = [];
  private readonly arrivals = new Set<() => void>();
  private lastId = 0;

  constructor(private readonly token: string) {}

  get isLinked(): boolean {
    return this.linked.length > 0;
  }

  /** Asks the extension for something. Fails when it is not there, or leaves before it has answered. */
  async ask<C extends CommandName>(
    command: C,
    ask: Commands[C]['ask'],
    signal?: AbortSignal,
  ): Promise<Commands[C]['answer']> {
    if (this.linked.length === 0) await this.waitForBrowser(signal);
    signal?.throwIfAborted();
    const browser = this.linked.at(-1);
    if (!browser) {
      throw new Error(
        'The Chrome extension is not connected. The user has to open the browser, click the Tessaloom extension there and press Connect.',
      );
    }
    const { socket, waiting } = browser;
    this.lastId += 1;
    const id = this.lastId;
    const cancel = () => waiting.get(id)?.reject(signal?.reason);
    signal?.addEventListener('abort', cancel);
    try {
      return await new Promise<Commands[C]['answer']>((resolve, reject) => {
        waiting.set(id, { resolve: resolve as Waiting['resolve'], reject });
        tell(socket, { id, command, ask });
      });
    } finally {
      waiting.delete(id);
      signal?.removeEventListener('abort', cancel);
    }
  }

  /** A new connection counts once it has shown that it knows the token. */
  meet(socket: WebSocket): void {
    const challenge = randomUUID();
    const late = setTimeout(() => socket.terminate(), PROOF_MS);
    const alive = setInterval(() => tell(socket, { alive: true }), SIGN_OF_LIFE_MS);
    const waiting = new Map<number, Waiting>();
    socket.on('error', (error) => console.error('The link to the browser failed:', error.message));
    socket.on('close', () => {
      clearTimeout(late);
      clearInterval(alive);
      const index = this.linked.findIndex((link) => link.socket === socket);
      if (index < 0) return;
      this.linked.splice(index, 1);
      console.log('The browser has left');
      for (const { reject } of waiting.values()) reject(new Error('The browser has closed the connection.'));
    });
    socket.once('message', async (data) => {
      const message = read(data.toString());
      if (!message || !('proof' in message)) return socket.terminate();
      const challenges = { server: challenge, extension: message.challenge };
      if (message.proof !== (await prove(this.token, 'extension', challenges))) {
        console.warn('A browser extension with another token was refused');
        return socket.close(WRONG_TOKEN);
      }
      clearTimeout(late);
      tell(socket, { proof: await prove(this.token, 'server', challenges) });
      socket.on('message', (data) => settle(waiting, read(data.toString())));
      this.linked.push({ socket, waiting });
      console.log('A browser is linked');
      for (const arrive of this.arrivals) arrive();
    });
    tell(socket, { challenge });
  }

  private async waitForBrowser(signal?: AbortSignal): Promise<void> {
    await new Promise<void>((resolve) => {
      const done = () => {
        clearTimeout(timer);
        this.arrivals.delete(done);
        signal?.removeEventListener('abort', done);
        resolve();
      };
      const timer = setTimeout(done, PATIENCE_MS);
      this.arrivals.add(done);
      signal?.addEventListener('abort', done);
    });
  }
}

function tell(socket: WebSocket, message: ToExtension): void {
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
}

function read(text: string): FromExtension | undefined {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function settle(waiting: Map<number, Waiting>, message: FromExtension | undefined): void {
  if (!message || !('id' in message)) return;
  const call = waiting.get(message.id);
  if ('error' in message) call?.reject(new Error(message.error));
  else call?.resolve(message.answer);
}
