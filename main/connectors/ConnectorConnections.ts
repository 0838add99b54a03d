import { setTimeout as wait } from 'node:timers/promises';
import { type ConnectorPlatformStatus, IPC_CHANNELS } from '../../bridge';
import { messageOf } from '../../common/errors';
import { CONNECTOR_PLATFORMS, type ConnectorPlatform, isConnectorSet } from '../../common/settings';
import { withKeyedLock } from '../../platform/files';
import { sendToAllWindows } from '../requests';
import type {
  ConnectorAdapter,
  ConnectorChat,
  ConnectorInboundMessage,
  ConnectorOutboundMessage,
} from './ConnectorAdapter';
import { FeishuAdapter } from './feishu/FeishuAdapter';
import { splitForPlatform, truncateForPlatform } from './messageTexts';
import { readConnectors } from './readConnectors';
import { TelegramAdapter } from './telegram/TelegramAdapter';

const ADAPTER_CONNECT_TIMEOUT_MS = 20_000;
const CONNECT_LOOK_MS = 500;

type StatusListener = (platform: ConnectorPlatform, status: ConnectorPlatformStatus) => void;

/** The connections to the chat platforms, and what the windows know of them. */
export class ConnectorConnections {
  private readonly adapters: Record<ConnectorPlatform, ConnectorAdapter> = {
    feishu: new FeishuAdapter(),
    telegram: new TelegramAdapter(),
  };
  /** What the windows were told last. */
  private readonly displayed = new Map<ConnectorPlatform, ConnectorPlatformStatus>();
  private readonly statusListeners = new Set<StatusListener>();
  private probing: Promise<void> | undefined;

  constructor(private readonly onInbound: (message: ConnectorInboundMessage) => Promise<void>) {}

  /** Answers the way to end it. */
  onStatusChanged(listener: StatusListener): () => void {
    this.statusListeners.add(listener);
    return () => void this.statusListeners.delete(listener);
  }

  getStatus(platform: ConnectorPlatform): ConnectorPlatformStatus {
    return this.displayed.get(platform) ?? this.adapters[platform].getStatus();
  }

  /** Of the given platforms, or of all. */
  listConnected(platforms: readonly ConnectorPlatform[] = []): ConnectorPlatform[] {
    const asked = platforms.length > 0 ? platforms : CONNECTOR_PLATFORMS;
    return asked.filter((platform) => this.getStatus(platform) === 'connected');
  }

  /** Connects anew with the settings as they are now, or ends the connection. Resolves before it stands. */
  reload(platform: ConnectorPlatform): Promise<void> {
    return this.inTurn(platform, async () => {
      const adapter = this.adapters[platform];
      await adapter.stop();
      const connectors = await readConnectors();
      if (connectors[platform].enabled && isConnectorSet(connectors, platform))
        await adapter.start({ onInbound: this.onInbound });
      await this.probe(platform);
    });
  }

  /** Never rejects. */
  async reloadAll(): Promise<void> {
    const reload = (platform: ConnectorPlatform) =>
      this.reload(platform).catch((error) =>
        console.warn(`[ConnectorService] ${platform} not connected:`, messageOf(error)),
      );
    await Promise.all(CONNECTOR_PLATFORMS.map(reload));
  }

  async stop(): Promise<void> {
    const stop = (platform: ConnectorPlatform) => this.inTurn(platform, () => this.adapters[platform].stop());
    await Promise.all(CONNECTOR_PLATFORMS.map(stop));
  }

  /** Answers how it went as soon as that is clear, and after 20 seconds at the latest. */
  async waitUntilConnected(platform: ConnectorPlatform): Promise<ConnectorPlatformStatus> {
    const deadline = Date.now() + ADAPTER_CONNECT_TIMEOUT_MS;
    while (true) {
      const status = await this.probe(platform);
      if (status === 'connected' || status === 'error' || Date.now() >= deadline) return status;
      await wait(CONNECT_LOOK_MS);
    }
  }

  /** A platform that is slow to answer is not asked again meanwhile. Never rejects. */
  probeAll(): Promise<void> {
    this.probing ??= Promise.allSettled(CONNECTOR_PLATFORMS.map((platform) => this.probe(platform))).then(
      () => {
        this.probing = undefined;
      },
    );
    return this.probing;
  }

  /** What is said in a chat arrives in the order in which it was said, cut where it is longer than the platform takes. */
  send(message: ConnectorOutboundMessage): Promise<void> {
    const { platform } = message;
    const text = truncateForPlatform(message.text, platform);
    return this.inLine(message, () => this.adapters[platform].send({ ...message, text }));
  }

  /**
   * Answers a message with the whole text, which may still be on its way. Nobody waits for the platform, and what does
   * not arrive is not sent again.
   */
  say(
    { platform, chatId, messageId }: ConnectorInboundMessage,
    text: string | Promise<string | undefined>,
  ): void {
    this.inLine({ platform, chatId }, async () => {
      const said = await text;
      if (!said) return;
      for (const part of splitForPlatform(said, platform)) {
        await this.adapters[platform].send({ platform, chatId, text: part, replyToMessageId: messageId });
      }
    }).catch((error) => console.warn('[ConnectorService] outbound send failed:', messageOf(error)));
  }

  private inLine({ platform, chatId }: ConnectorChat, work: () => Promise<void>): Promise<void> {
    return withKeyedLock(`connector:say:${platform}:${chatId}`, work);
  }

  /** Two starts at once would take the messages from each other. */
  private inTurn(platform: ConnectorPlatform, work: () => Promise<void>): Promise<void> {
    return withKeyedLock(`connector:connect:${platform}`, work);
  }

  private async probe(platform: ConnectorPlatform): Promise<ConnectorPlatformStatus> {
    const status = await this.adapters[platform].probeHealth();
    if (this.displayed.get(platform) === status) return status;
    this.displayed.set(platform, status);
    sendToAllWindows(IPC_CHANNELS.connector.onStatusChanged, { platform, status });
    for (const listener of this.statusListeners) listener(platform, status);
    return status;
  }
}
