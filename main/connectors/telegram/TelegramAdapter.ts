import { setTimeout as wait } from 'node:timers/promises';
import type { Api, GrammyError } from 'grammy';
import type { Message } from 'grammy/types';
import type { ConnectorPlatformStatus } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import {
  type ConnectorAdapter,
  type ConnectorInboundMessage,
  type ConnectorOutboundMessage,
  MessageRefused,
} from '../ConnectorAdapter';
import { getConnectorSecret } from '../credentials';
import { createBotApi, signalOf } from './createBotApi';

type OnInbound = (message: ConnectorInboundMessage) => Promise<void>;

const PROBE_TIMEOUT_MS = 4000;
const SEND_TIMEOUT_MS = 20_000;
/** How long Telegram holds a question for messages when there are none, in seconds. */
const POLL_SECONDS = 30;
const RETRY_MS = 3000;
const REFUSED_RETRY_MS = 60_000;
/** Telegram has not held the question. */
const EARLY_MS = 1000;
const FAREWELL_MS = 2000;

interface Connection {
  api: Api;
  ending: AbortController;
  /** Somebody else asks for the messages of this bot, too, and gets them. */
  isTurnedAway: boolean;
  polling: Promise<void>;
}

/** Talks through a bot that the user has made. */
export class TelegramAdapter implements ConnectorAdapter {
  readonly platform = 'telegram';
  private status: ConnectorPlatformStatus = 'disconnected';
  private connection: Connection | undefined;

  getStatus(): ConnectorPlatformStatus {
    return this.status;
  }

  async probeHealth(): Promise<ConnectorPlatformStatus> {
    const { connection } = this;
    if (!connection) return this.status;
    const isThere = await connection.api.getMe(signalOf(AbortSignal.timeout(PROBE_TIMEOUT_MS))).then(
      (bot) => Boolean(bot),
      () => false,
    );
    // It may have been stopped meanwhile.
    if (connection === this.connection) {
      this.status = isThere && !connection.isTurnedAway ? 'connected' : 'error';
    }
    return this.status;
  }

  async start({ onInbound }: { onInbound: OnInbound }): Promise<void> {
    await this.stop();
    const token = await getConnectorSecret('telegram');
    if (!token) {
      this.status = 'error';
      return;
    }
    this.status = 'connecting';
    const connection: Connection = {
      api: await createBotApi(token),
      ending: new AbortController(),
      isTurnedAway: false,
      polling: Promise.resolve(),
    };
    connection.polling = this.poll(connection, onInbound);
    this.connection = connection;
    await this.probeHealth();
  }

  async stop(): Promise<void> {
    const { connection } = this;
    this.connection = undefined;
    connection?.ending.abort();
    await connection?.polling;
    this.status = 'disconnected';
  }

  async send({ chatId, text, replyToMessageId }: ConnectorOutboundMessage): Promise<void> {
    if (!this.connection) throw new Error('Telegram adapter not started');
    const question = Number(replyToMessageId);
    try {
      await this.connection.api.sendMessage(
        chatId,
        text,
        {
          // The service would fetch what a reply names, and an address can carry a text out.
          link_preview_options: { is_disabled: true },
          // Somebody may have deleted the question.
          ...(question && {
            reply_parameters: { message_id: question, allow_sending_without_reply: true },
          }),
        },
        signalOf(AbortSignal.timeout(SEND_TIMEOUT_MS)),
      );
    } catch (error) {
      // The chat is gone, the bot was thrown out, or the text is not to Telegram's liking.
      if ([400, 403].includes(codeOf(error))) throw new MessageRefused(messageOf(error));
      throw error;
    }
  }

  /** Asks for messages until the connection is stopped, whatever happens in between. Never rejects. */
  private async poll(connection: Connection, onInbound: OnInbound): Promise<void> {
    const { api, ending } = connection;
    const signal = signalOf(ending.signal);
    let offset = 0;
    let isReady = false;
    while (!ending.signal.aborted) {
      try {
        // As long as a web hook gets the messages nobody may ask for them.
        if (!isReady) await api.deleteWebhook({}, signal);
        isReady = true;
        const timeout = connection.isTurnedAway ? 0 : POLL_SECONDS;
        const askedAt = Date.now();
        const updates = await api.getUpdates({ offset, timeout, allowed_updates: ['message'] }, signal);
        connection.isTurnedAway = false;
        if (updates.length === 0 && Date.now() - askedAt < EARLY_MS) await this.pause(connection, EARLY_MS);
        for (const { update_id, message } of updates) {
          offset = update_id + 1;
          await this.hear(message, onInbound);
        }
      } catch (error) {
        if (!ending.signal.aborted) await this.recover(connection, error);
      }
    }
    // Telegram keeps what was not asked past: at the next start all of it would come again.
    if (offset > 0) {
      const farewell = signalOf(AbortSignal.timeout(FAREWELL_MS));
      await api.getUpdates({ offset, limit: 1, timeout: 0 }, farewell).catch(() => undefined);
    }
  }

  private async recover(connection: Connection, error: unknown): Promise<void> {
    const code = codeOf(error);
    if (code === 409) {
      console.warn(
        '[TelegramAdapter] 409 Conflict: another process is polling this bot token. Close other Tessaloom instances or bots using the same token.',
      );
    } else if (this.status !== 'error') {
      console.warn('[TelegramAdapter] polling stopped:', messageOf(error));
    }
    connection.isTurnedAway = code === 409;
    this.status = 'error';
    await this.pause(connection, [401, 404, 409].includes(code) ? REFUSED_RETRY_MS : RETRY_MS);
  }

  private async pause({ ending: { signal } }: Connection, duration: number): Promise<void> {
    await wait(duration, undefined, { signal }).catch(() => undefined);
  }

  private async hear(message: Message | undefined, onInbound: OnInbound): Promise<void> {
    const heard = message && readTelegramMessage(message);
    if (!heard) return;
    await onInbound(heard).catch((error) =>
      console.error('[TelegramAdapter] middleware error:', messageOf(error)),
    );
  }
}

/**
 * Nothing for pictures and the like without words, nor for what is written in the name of a group or channel: all who may
 * do that have the same id there, in whatever group.
 */
function readTelegramMessage(message: Message): ConnectorInboundMessage | undefined {
  const { chat, from, sender_chat, caption, message_id, date, forward_origin } = message;
  const text = message.text || caption;
  if (!chat || !from || sender_chat || !text) return undefined;
  return {
    platform: 'telegram',
    chatId: String(chat.id),
    chatTitle: chat.title ?? chat.first_name,
    isPrivate: chat.id === from.id,
    senderId: String(from.id),
    senderName: [from.first_name, from.last_name].filter(Boolean).join(' '),
    text,
    isMixed: Boolean(caption),
    isForwarded: Boolean(forward_origin),
    messageId: String(message_id),
    timestamp: date * 1000,
  };
}

/** That of an answer; 0 when none came. */
function codeOf(error: unknown): number {
  return (error as Partial<GrammyError>).error_code ?? 0;
}
