/** The chat programs, in the order in which they are shown and started. */
export const CONNECTOR_PLATFORMS = ['feishu', 'telegram'] as const;
export type ConnectorPlatform = (typeof CONNECTOR_PLATFORMS)[number];

/** Their secrets lie in the key store. */
export interface ConnectorSettings {
  feishu: {
    enabled: boolean;
    /** "lark" stands for the international endpoints. */
    domain: 'feishu' | 'lark';
    appId?: string;
    credentialsConfigured?: boolean;
  };
  telegram: { enabled: boolean; credentialsConfigured?: boolean };
  push: {
    scheduledTaskCompleted: boolean;
    mediaTaskCompleted: boolean;
    approvalGatePending: boolean;
    orchestratorRunFinished: boolean;
  };
  /** Who may talk to the agents, and who is told of events. */
  allowlist: Record<ConnectorPlatform, string[]>;
}

export const DEFAULT_CONNECTOR_SETTINGS: Readonly<ConnectorSettings> = {
  feishu: { enabled: false, domain: 'feishu' },
  telegram: { enabled: false },
  push: {
    scheduledTaskCompleted: true,
    mediaTaskCompleted: false,
    approvalGatePending: true,
    orchestratorRunFinished: true,
  },
  allowlist: { feishu: [], telegram: [] },
};

/** Whether a platform can be reached with what is set, once its secret is there too. */
export function isConnectorSet({ feishu }: ConnectorSettings, platform: ConnectorPlatform): boolean {
  const isSet: Record<ConnectorPlatform, boolean> = { feishu: Boolean(feishu.appId?.trim()), telegram: true };
  return isSet[platform];
}

/** A whole record of its own, whatever the settings file holds. */
export function mergeConnectorSettings(stored?: Partial<ConnectorSettings>): ConnectorSettings {
  const { feishu, telegram, push, allowlist } = DEFAULT_CONNECTOR_SETTINGS;
  return {
    ...stored,
    feishu: { ...feishu, ...stored?.feishu },
    telegram: { ...telegram, ...stored?.telegram },
    push: { ...push, ...stored?.push },
    allowlist: {
      feishu: [...(stored?.allowlist?.feishu ?? allowlist.feishu)],
      telegram: [...(stored?.allowlist?.telegram ?? allowlist.telegram)],
    },
  };
}
