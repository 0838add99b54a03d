import type { ConnectorPlatformStatus } from '../../bridge';
import type { ConnectorPlatform } from '../../common/settings';

/** A chat of one of the platforms. */
export interface ConnectorChat {
  platform: ConnectorPlatform;
  chatId: string;
}

export interface ConnectorInboundMessage extends ConnectorChat {
  chatTitle?: string;
  /** Nobody but the sender writes and reads there. */
  isPrivate?: boolean;
  senderId: string;
  senderName?: string;
  text: string;
  /** Pictures or the like came with the text, which nobody here can see: the text alone would be misunderstood. */
  isMixed?: boolean;
  /** Somebody else wrote the text; the sender has only passed it on. */
  isForwarded?: boolean;
  /** Unique within its chat. */
  messageId: string;
  timestamp: number;
}

export interface ConnectorOutboundMessage extends ConnectorChat {
  text: string;
  /** For Feishu: whether `chatId` names a chat (the default) or a person. */
  receiveIdType?: 'chat_id' | 'open_id';
  replyToMessageId?: string;
}

/** The connection to one chat platform. */
export interface ConnectorAdapter {
  readonly platform: ConnectorPlatform;
  getStatus(): ConnectorPlatformStatus;
  /** Looks whether the connection stands; may ask the platform. */
  probeHealth(): Promise<ConnectorPlatformStatus>;
  /**
   * Ends an earlier run, and connects. Resolves before the connection stands; the adapter connects again by itself until
   * it is stopped. Without its credentials it is in the status "error".
   */
  start(options: { onInbound(message: ConnectorInboundMessage): Promise<void> }): Promise<void>;
  stop(): Promise<void>;
  /** Fails with `MessageRefused` when the platform has answered that it will not deliver this message. */
  send(message: ConnectorOutboundMessage): Promise<void>;
}

/** Sending it again would not help. */
export class MessageRefused extends Error {
  override readonly name = 'MessageRefused';
}
