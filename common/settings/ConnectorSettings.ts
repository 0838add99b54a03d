/** The chat platforms. Their secrets lie in the key store. */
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
  allowlist: { feishu: string[]; telegram: string[] };
}
