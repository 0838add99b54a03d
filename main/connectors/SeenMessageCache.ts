import type { ConnectorInboundMessage } from './ConnectorAdapter';

const SEEN_MESSAGE_TTL_MS = 5 * 60_000;

/** Platforms hand a message over again when they are not sure that it has arrived. */
export class SeenMessageCache {
  private readonly seenAt = new Map<string, number>();

  /** Whether the message was seen lately; from now on it was. */
  mark({ platform, chatId, messageId }: ConnectorInboundMessage, now = Date.now()): boolean {
    for (const [key, time] of this.seenAt) if (now - time > SEEN_MESSAGE_TTL_MS) this.seenAt.delete(key);
    // Telegram counts messages for each chat.
    const key = `${platform}:${chatId}:${messageId}`;
    if (this.seenAt.has(key)) return true;
    this.seenAt.set(key, now);
    return false;
  }
}
