import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import type { WebSocket } from 'ws';
import {
  type CommandName,
  type Commands,
  type FromExtension,
  prove,
  type ToExtension,
  WRONG_TOKEN,
} from '../protocol';
import { BrowserChoice, type Visitor } from './BrowserChoice';

/** Half of what the browser grants a silent worker. */
const SIGN_OF_LIFE_MS = 15_000;
/** The time to show that one knows the token. */
const PROOF_MS = 10_000;
/** After a restart of either side the extension is back soon: a call waits that long. */
const PATIENCE_MS = 3000;
/** When another browser will not do. The extension's pauses between its attempts grow to eight seconds. */
const PATIENCE_FOR_ONE_MS = 10_000;
const CLOSING_MS = 1000;

interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

interface Link {
  visitor: Visitor;
  socket: WebSocket;
  waiting: Map<number, Waiting>;
}

/** A browser of the user, or whichever of them is there. */
export interface Browser {
  /** Asks the extension for something. Fails when it is not there, or leaves before it has answered. */
  ask<C extends CommandName>(
    command: C,
    ask: Commands[C]['ask'],
    signal?: AbortSignal,
  ): Promise<Commands[C]['answer']>;
}

/** Nothing was asked: nothing has happened in the browser. */
export class BrowserAway extends Error {}

/** Something was asked, and may have happened. */
export class LinkLost extends Error {}

const AWAY =
  'The Chrome extension is not connected. The user has to open the browser, click the Tessaloom extension there and press Connect.';
const CHOSEN_AWAY = '在要用来发布的浏览器里点 Tessaloom 扩展，再按 Connect';

/** The way to the user's browsers, through the extension there. It asks the chosen one, or the newest without that. */
export class BrowserLink implements Browser {
  /** Those linked now, the newest last. */
  private readonly linked: Link[] = [];
  /** Said with each "link" that is there, and each "end" of one. */
  private readonly news = new EventEmitter().setMaxListeners(0);
  private readonly choice: BrowserChoice;
  private lastId = 0;

  /** `choiceFile` keeps which browser is the chosen one. */
  constructor(
    private readonly token: string,
    choiceFile?: string,
  ) {
    this.choice = new BrowserChoice(choiceFile);
  }

  get isLinked(): boolean {
    return this.linked.length > 0;
  }

  async ask<C extends CommandName>(
    command: C,
    ask: Commands[C]['ask'],
    signal?: AbortSignal,
  ): Promise<Commands[C]['answer']> {
    const link = await this.waitFor(
      () => this.findLink(this.choice.id) ?? this.linked.findLast(isOpen),
      PATIENCE_MS,
      signal,
    );
    if (!link) throw new BrowserAway(AWAY);
    return this.askThrough(link, command, ask, signal);
  }

  /** The chosen browser and no other, also when another one is chosen meanwhile: for what goes out under a name. */
  async findChosen(signal?: AbortSignal): Promise<Browser> {
    // While nobody knows which one it is, none can come back.
    const patienceMs = this.choice.isLost ? 0 : PATIENCE_FOR_ONE_MS;
    const chosen = await this.waitFor(() => this.findLink(this.choice.id), patienceMs, signal);
    if (!chosen) throw new BrowserAway(CHOSEN_AWAY);
    const { id } = chosen.visitor;
    return {
      ask: async (command, ask, signal) => {
        const link = await this.waitFor(() => this.findLink(id), PATIENCE_FOR_ONE_MS, signal);
        if (!link) throw new BrowserAway(CHOSEN_AWAY);
        return this.askThrough(link, command, ask, signal);
      },
    };
  }

  private findLink(id: string | undefined): Link | undefined {
    return this.linked.findLast((link) => link.visitor.id === id && isOpen(link));
  }

  private async askThrough<C extends CommandName>(
    { socket, waiting }: Link,
    command: C,
    ask: Commands[C]['ask'],
    signal?: AbortSignal,
  ): Promise<Commands[C]['answer']> {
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

  /**
   * Who knocks, by his cookie. The press of "Connect" that brings him has ended another link, which may still be
   * closing: only when it has ended is it known who comes.
   */
  async recognize(cookie: string | undefined): Promise<Visitor> {
    const isClosing = () => this.linked.some(({ socket }) => socket.readyState === socket.CLOSING);
    const late = AbortSignal.timeout(CLOSING_MS);
    while (isClosing() && !late.aborted) await this.hear('end', late);
    return this.choice.recognize(cookie);
  }

  /** A new connection counts once it has shown that it knows the token. */
  meet(socket: WebSocket, visitor: Visitor): void {
    const challenge = randomUUID();
    const late = setTimeout(() => socket.terminate(), PROOF_MS);
    const alive = setInterval(() => tell(socket, { alive: true }), SIGN_OF_LIFE_MS);
    const waiting: Link['waiting'] = new Map();
    socket.on('error', (error) => console.error('The link to the browser failed:', error.message));
    socket.on('close', (code) => {
      clearTimeout(late);
      clearInterval(alive);
      const index = this.linked.findIndex((link) => link.socket === socket);
      this.choice.left(visitor, code, index >= 0);
      if (index < 0) return;
      this.linked.splice(index, 1);
      this.news.emit('end');
      console.log('The browser has left');
      for (const { reject } of waiting.values())
        reject(new LinkLost('The browser has closed the connection.'));
    });
    socket.once('message', async (data) => {
      const message = read(data.toString());
      if (!message || !('proof' in message)) return socket.terminate();
      const challenges = { server: challenge, extension: message.challenge };
      if (message.proof !== (await prove(this.token, 'extension', challenges))) {
        console.warn('A browser extension with another token was refused');
        this.choice.refused(visitor);
        return socket.close(WRONG_TOKEN);
      }
      clearTimeout(late);
      const proof = await prove(this.token, 'server', challenges);
      // It may have left meanwhile, and will not leave again.
      if (socket.readyState === socket.CLOSED) return;
      tell(socket, { proof });
      socket.on('message', (data) => settle(waiting, read(data.toString())));
      this.choice.linked(visitor);
      this.linked.push({ visitor, socket, waiting });
      console.log('A browser is linked');
      this.news.emit('link');
    });
    tell(socket, { challenge });
  }

  private async waitFor(
    find: () => Link | undefined,
    patienceMs: number,
    signal?: AbortSignal,
  ): Promise<Link | undefined> {
    if (!find()) {
      const late = AbortSignal.timeout(patienceMs);
      const end = signal ? AbortSignal.any([late, signal]) : late;
      while (!find() && !end.aborted) await this.hear('link', end);
    }
    signal?.throwIfAborted();
    return find();
  }

  private async hear(news: 'link' | 'end', signal: AbortSignal): Promise<void> {
    // Nothing is heard when the signal comes first.
    await once(this.news, news, { signal }).catch(() => undefined);
  }
}

/** What is told to one that is closing gets lost. */
function isOpen({ socket }: Link): boolean {
  return socket.readyState === socket.OPEN;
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
