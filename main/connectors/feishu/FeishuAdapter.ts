/*
 * Links the Feishu or Lark platform to the connector service: events come in over a long-lived
 * connection, and texts go out through a separate client. Starting reads settings and secret,
 * registers the event handler and then starts the transport, whose callbacks keep the status up to
 * date. An event passes through a reader that cuts it down to plain words and an inbound message,
 * or drops it. Sending works only between a start with credentials and the next stop.
 */
import type { ConnectorPlatformStatus } from '../../../bridge';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import type {
  ConnectorAdapter,
  ConnectorInboundMessage,
  ConnectorOutboundMessage,
} from '../ConnectorAdapter';
import { getConnectorSecret } from '../credentials';
import { readConnectors } from '../readConnectors';
import { FeishuWsTransport, SILENT } from './FeishuWsTransport';
import { OpenPlatform } from './OpenPlatform';

type OnInbound = (message: ConnectorInboundMessage) => Promise<void>;

/** Connects to an application that the user has made on the open platform of Feishu or Lark. */
export class FeishuAdapter implements ConnectorAdapter {
  readonly platform = 'feishu';
  private status: ConnectorPlatformStatus = 'disconnected';
  private openPlatform: OpenPlatform | undefined;
  private transport: FeishuWsTransport | undefined;

  getStatus(): ConnectorPlatformStatus {
    return this.status;
  }

  async probeHealth(): Promise<ConnectorPlatformStatus> {
    // Asks nobody: it returns what the transport last reported.
    return this.status;
  }

  async start({ onInbound }: { onInbound: OnInbound }): Promise<void> {
    // A second start would otherwise leave the earlier connection open beside the new one.
    await this.stop();
    const { appId = '', domain } = (await readConnectors()).feishu;
    const appSecret = await getConnectorSecret('feishu');
    // Missing credentials do not throw; the caller learns of them from the status alone.
    if (!appId.trim() || !appSecret) {
      this.status = 'error';
      return;
    }
    this.status = 'connecting';
    const application = { appId: appId.trim(), appSecret, domain };
    const { EventDispatcher, LoggerLevel } = await import('@larksuiteoapi/node-sdk');
    const eventDispatcher = new EventDispatcher({ loggerLevel: LoggerLevel.error, logger: SILENT }).register({
      'im.message.receive_v1': async (event: unknown) => {
        const message = readFeishuMessage(event);
        if (message) await onInbound(message);
      },
    });
    this.openPlatform = new OpenPlatform(application);
    this.transport = new FeishuWsTransport({
      application,
      eventDispatcher,
      onReadyChange: (isReady) => {
        // A lost connection counts as connecting, not as disconnected; only the terminal callback
        // sets an error.
        this.status = isReady ? 'connected' : 'connecting';
      },
      onTerminal: () => {
        this.status = 'error';
      },
    });
    this.transport.start();
  }

  async stop(): Promise<void> {
    const { transport } = this;
    // Both fields are cleared before the wait, so a send during the shutdown throws. The status is
    // set after it, to override what the transport reports while it closes.
    this.transport = undefined;
    this.openPlatform = undefined;
    await transport?.stop();
    this.status = 'disconnected';
  }

  async send(message: ConnectorOutboundMessage): Promise<void> {
    if (!this.openPlatform) throw new Error('Feishu adapter not started');
    await this.openPlatform.sendText(message);
  }
}

/** The message that an event tells of; nothing for pictures without words, and for what cannot be read. */
export function readFeishuMessage(event: unknown, now = Date.now()): ConnectorInboundMessage | undefined {
  const { message, sender } = (event ?? {}) as { message?: FeishuMessage; sender?: FeishuSender };
  const chatId = textOf(message?.chat_id);
  const senderId = textOf(sender?.sender_id?.open_id);
  const content = tryParseJson(textOf(message?.content) ?? '');
  if (!isPlainObject(content)) return undefined;
  // A plain text message has neither title nor list of pieces, so this gives an empty text and the
  // next line falls back to `text`.
  const post = wordsOfPost(content);
  const text = post || withoutMentions(textOf(content.text) ?? '', message?.mentions);
  if (!chatId || !senderId || !text) return undefined;
  return {
    platform: 'feishu',
    chatId,
    isPrivate: message?.chat_type === 'p2p',
    senderId,
    text,
    isMixed: Boolean(post),
    messageId: textOf(message?.message_id) || String(now),
    timestamp: Number(message?.create_time) || now,
  };
}

/** Text with pictures or formats: a title, and lines of pieces. Who is mentioned in it is no word. */
function wordsOfPost({ title, content }: Record<string, unknown>): string {
  // The content is a list of lines, each a list of pieces; flat() makes one row of them. The title
  // "A" with the lines [["b", "c"], ["d"]] becomes "A b c d".
  const pieces = Array.isArray(content) ? content.flat().filter(isPlainObject) : [];
  const texts = pieces.filter(({ tag }) => tag !== 'at').map(({ text }) => text);
  return [title, ...texts]
    .map((text) => textOf(text)?.trim())
    .filter(Boolean)
    .join(' ');
}

/**
 * Every field is optional because an event is merely cast to this shape, never checked; readers
 * have to expect gaps.
 */
interface FeishuMessage {
  chat_id?: string;
  chat_type?: string;
  content?: string;
  message_id?: string;
  create_time?: string;
  mentions?: { key?: string; name?: string }[];
}

interface FeishuSender {
  sender_id?: { open_id?: string };
}

/**
 * In a group each message begins with the mention of the application, which is no part of what it is told. Mentions
 * further on are people, and get their names.
 */
function withoutMentions(text: string, mentions: FeishuMessage['mentions']): string {
  // Entries without a key must go: every text starts with an empty key, so the loop below would
  // never end.
  const named = (Array.isArray(mentions) ? mentions : [])
    .map(({ key = '', name = '' }) => ({ key, name }))
    .filter(({ key }) => key)
    // "@_user_1" begins "@_user_12", too.
    .sort((one, other) => other.key.length - one.key.length);
  let rest = text.trim();
  for (let first = startOf(rest); first; first = startOf(rest)) rest = rest.slice(first.key.length).trim();
  return named.reduce((told, { key, name }) => told.replaceAll(key, `@${name}`), rest);

  function startOf(words: string) {
    return named.find(({ key }) => words.startsWith(key));
  }
}
