import type { UiLanguage } from '../text';
import type { ConnectorSettings } from './ConnectorSettings';
import type { ModelChoices, ModelSettingKey } from './models';

export type Theme = 'system' | 'dark' | 'light';

/** The content of settings.json. Keys that a newer version added pass through unchanged. */
export interface AppSettings {
  newApi: Partial<GatewaySettings>;
  localAsr: Partial<LocalAsrSettings>;
  searxng: Partial<WebSearchSettings>;
  mcpServers: McpServerConfig[];
  proxyRoutes: ProxyRouteConfig[];
  /** Kept in the file, and without effect. */
  outputDir?: string;
  /** Where projects lie; empty means the folder "projects" of the app folder. */
  projectDir?: string;
  defaultResolution?: string;
  /** Kept in the file, and without effect. */
  defaultVoice?: string;
  theme?: Theme;
  language?: UiLanguage;
  notifications?: { enabled: boolean };
  onboardingCompleted?: boolean;
  observabilityEnabled?: boolean;
  inspirationAdFilter?: { enabled: boolean; customKeywords: string[] };
  resolveMcp?: ResolveMcpSettings;
  connectors?: ConnectorSettings;
  /** Instructions and model by agent id, in place of the agent's own; `base` is the built-in text that was changed. */
  agentConfigs?: Record<string, { instructions?: string; base?: string; model?: string }>;
  activePersonaId?: string;
}

/** The model gateway. An empty model id means the catalog's default. */
export interface GatewaySettings extends Record<ModelSettingKey, string> {
  baseUrl: string;
  /** Empty, or the placeholder of a key that lies in the key store. */
  apiKey: string;
  ttsVoices: TtsVoice[];
  /** What the user's own gateway has, as typed; see `ownGateway.ts`. Voices stand between commas. */
  ownVoices?: string;
  musicModel?: string;
  /** While the account's gateway is in use: the choices for the user's own, where they are others. */
  ownModels?: ModelChoices;
  /** While the own one is in use: those for the account's. */
  accountModels?: ModelChoices;
}

export interface TtsVoice {
  /** The gateway's voice id. */
  id: string;
  name: string;
  /** A short sample. */
  previewUrl?: string;
  /** "旁白" (narration), "对话" (dialogue) or another word. */
  category?: string;
}

export interface LocalAsrSettings {
  enabled: boolean;
  modelPath: string;
  modelDownloaded: boolean;
}

export interface WebSearchSettings {
  source: string;
  key: string;
  baseUrl: string;
}

export interface McpServerConfig {
  name: string;
  transport: 'stdio' | 'sse';
  /** The program to start, or the server's address. */
  command: string;
  /** A JSON list or words separated by white space. */
  args: string;
  /** Here and in the headers, a placeholder stands for each secret. */
  env?: Record<string, string>;
  headers?: Record<string, string>;
  enabled?: boolean;
  /** Kept by the program itself. */
  builtin?: boolean;
}

export interface ProxyRouteConfig {
  endpoint: string;
  provider: string;
  baseUrl: string;
  apiKey: string;
  model: string;
  enabled: boolean;
  extraHeaders?: Record<string, string>;
}

export interface ResolveMcpSettings {
  enabled: boolean;
  consentAccepted: boolean;
  installRoot?: string;
  upstreamVersion?: string;
}
