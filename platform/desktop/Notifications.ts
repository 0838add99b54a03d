import { randomUUID } from 'node:crypto';
import { showSystemNotice } from './systemNotice';
import type { WindowHost } from './WindowHost';

export interface Notice {
  title: string;
  body: string;
  silent?: boolean;
  onClick?(): void;
}

/**
 * Notices of the system, shown by way of an open window: the browser knows how on every system. While all windows
 * are hidden a helper program of the system shows them, since that is when the user most needs to hear.
 */
export class Notifications {
  constructor(private readonly windows: WindowHost) {}

  /** Fails when the system refuses. */
  async show({ title, body, silent = false, onClick }: Notice): Promise<void> {
    const window = this.windows.speaker();
    if (window) await window.notify(randomUUID(), { title, body, silent }, onClick);
    else await showSystemNotice(title, body, onClick);
  }
}
