import type { ConnectorPlatform, ConnectorSettings } from '../../common/settings';
import type { IpcResult } from '../envelope';

export type ConnectorPlatformStatus = 'disconnected' | 'connecting' | 'connected' | 'error';

export interface ConnectorPlatformState {
  platform: ConnectorPlatform;
  status: ConnectorPlatformStatus;
  error?: string;
}

export interface ConnectorStatusSnapshot {
  platforms: ConnectorPlatformState[];
  /** Chats that are bound to a project. */
  bindingCount: number;
  /** "abcd****wxyz" for each secret that is stored. */
  credentialPreviews?: Partial<Record<ConnectorPlatform, string>>;
}

/** Somebody who wrote to the studio and may not. */
export interface UnauthorizedSender {
  platform: ConnectorPlatform;
  senderId: string;
  senderName?: string;
  chatId: string;
  chatTitle?: string;
  seenAt: number;
}

/** How each platform's secret is called on its way from the page to the key store. */
export const CONNECTOR_SECRET_FIELDS = {
  feishu: 'feishuAppSecret',
  telegram: 'telegramBotToken',
} as const satisfies Record<ConnectorPlatform, string>;

/** What the user typed anew; a missing one stays as it is stored. */
export type ConnectorSecrets = Partial<Record<(typeof CONNECTOR_SECRET_FIELDS)[ConnectorPlatform], string>>;

export interface ConnectorTestRequest {
  platform: ConnectorPlatform;
  /** An empty secret, or its preview, stands for the stored one. */
  feishu?: { appId: string; appSecret: string; domain: ConnectorSettings['feishu']['domain'] };
  telegram?: { botToken: string };
}

/** Tries a platform with its settings, and with the secret that was typed. */
export function toConnectorTest(
  platform: ConnectorPlatform,
  { feishu }: ConnectorSettings,
  secret = '',
): ConnectorTestRequest {
  const credentials: Record<ConnectorPlatform, Omit<ConnectorTestRequest, 'platform'>> = {
    feishu: { feishu: { appId: feishu.appId ?? '', appSecret: secret, domain: feishu.domain } },
    telegram: { telegram: { botToken: secret } },
  };
  return { platform, ...credentials[platform] };
}

export interface ConnectorSwitchAnswer {
  ok: boolean;
  status: ConnectorPlatformStatus;
  error?: string;
}

export interface ConnectorTestPushAnswer {
  ok: boolean;
  sentCount: number;
  /** What went wrong, also when only a part did; or "NO_CONNECTED_PLATFORM", "NO_TEST_TARGETS", "NO_ALLOWLIST". */
  error?: string;
}

export interface ConnectorRequests {
  'connector:getStatus': { ask: undefined; answer: IpcResult<ConnectorStatusSnapshot> };
  /** Replaces the whole block of settings, and connects anew. */
  'connector:saveSettings': {
    ask: { connectors: ConnectorSettings } & ConnectorSecrets;
    answer: IpcResult<{ saved: true }>;
  };
  /** Resolves when the platform is connected, or off again. That it did not connect is a good answer, too. */
  'connector:setPlatformEnabled': {
    ask: { platform: ConnectorPlatform; enabled: boolean; connectors: ConnectorSettings } & ConnectorSecrets;
    answer: IpcResult<ConnectorSwitchAnswer>;
  };
  /** Saves nothing. */
  'connector:testPlatform': { ask: ConnectorTestRequest; answer: IpcResult<{ ok: true; label: string }> };
  /** Newest first. */
  'connector:listRecentUnauthorized': {
    ask: undefined;
    answer: IpcResult<{ senders: UnauthorizedSender[] }>;
  };
  'connector:testPush': {
    ask: { connectors?: ConnectorSettings; platforms?: ConnectorPlatform[] } | undefined;
    answer: IpcResult<ConnectorTestPushAnswer>;
  };
}
