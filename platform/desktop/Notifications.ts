import { randomUUID } from 'node:crypto';
import type { WindowHost } from './WindowHost';

export interface Notice {
  title: string;
  body: string;
  silent?: boolean;
  onClick?(): void;
}

/** Notices of the system, shown by way of an open window: the browser knows how on every system. */
export class Notifications {
  constructor(private readonly windows: WindowHost) {}

  /** False while no window is open. */
  isSupported(): boolean {
    return this.windows.speaker() !== undefined;
  }

  /** Fails when the system refuses. */
  async show({ title, body, silent = false, onClick }: Notice): Promise<void> {
    const window = this.windows.speaker();
    if (!window) throw new Error('A notification needs an open window');
    await window.notify(randomUUID(), { title, body, silent }, onClick);
  }
}
