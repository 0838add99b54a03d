/** The contents of one window: where its requests come from and where events for it go. */
export interface Requester {
  readonly id: number;
  isDestroyed(): boolean;
  /** Sends an event. Does nothing once the window is gone. */
  send(channel: string, payload?: unknown): void;
  /** Calls `listener` once, when the window's page goes away; returns the way to forget it. */
  onDestroyed(listener: () => void): () => void;
}

export type IpcHandler = (requester: Requester, ...payload: unknown[]) => unknown;

/** Requests from the windows by channel, one handler each, and events to them. */
export class Ipc {
  private readonly handlers = new Map<string, IpcHandler>();
  private readonly requesters = new Set<Requester>();
  private held: Promise<void> | undefined;

  /** Fails when the channel already has a handler: remove that one first. */
  handle(channel: string, handler: IpcHandler): void {
    if (this.handlers.has(channel)) throw new Error(`A handler for "${channel}" is registered already`);
    this.handlers.set(channel, handler);
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel);
  }

  hasHandler(channel: string): boolean {
    return this.handlers.has(channel);
  }

  /** Lets requests wait until the answered function is called: windows may be there before who answers them. */
  hold(): () => void {
    let letGo = () => {};
    this.held = new Promise((resolve) => {
      letGo = resolve;
    });
    return () => {
      this.held = undefined;
      letGo();
    };
  }

  /** What a window's request does; tests call it as a window would. */
  async invoke(requester: Requester, channel: string, ...payload: unknown[]): Promise<unknown> {
    if (this.held) await this.held;
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for "${channel}"`);
    return await handler(requester, ...payload);
  }

  /** Joins a window's contents to the audience of `sendToAll`; they leave it when they are destroyed. */
  connect(requester: Requester): void {
    this.requesters.add(requester);
    requester.onDestroyed(() => this.requesters.delete(requester));
  }

  sendToAll(channel: string, payload?: unknown): void {
    for (const requester of [...this.requesters]) {
      // One window that is just closing must not keep the others from hearing.
      try {
        if (!requester.isDestroyed()) requester.send(channel, payload);
      } catch {}
    }
  }
}

export const ipc = new Ipc();
