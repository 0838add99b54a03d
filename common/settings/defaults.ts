/*
 * Supplies initial values for the gateway, speech recognition, ad filter, tool server and proxy
 * route settings. Addresses, keys and model ids of the gateway start empty, and its routes come
 * from one helper that fills in what they share.
 */
import type {
  GatewaySettings,
  LocalAsrSettings,
  ProxyRouteConfig,
  ResolveMcpSettings,
  TtsVoice,
} from './AppSettings';

/**
 * The order matters: toOwnVoice maps a voice by its place here. With two voices entered, the third
 * one takes 2 % 2 = 0, the first.
 */
export const DEFAULT_TTS_VOICES: readonly TtsVoice[] = [
  {
    id: 'cosyvoice-v3.5-plus-bailian-854fdfd86c12430aabf39a9345ac3687',
    name: '脱口秀女演员',
    category: '旁白',
  },
  { id: 'cosyvoice-v3.5-plus-bailian-472ac6d51c6c48f192aabfcfce98a50d', name: '知性女性', category: '旁白' },
  { id: 'cosyvoice-v3.5-plus-bailian-1ae70ca3b68443899226c4cbfbdff9f9', name: '中年女性', category: '旁白' },
];

/**
 * The spread gives ttsVoices an array of its own, though the entries are still shared.
 */
export const DEFAULT_NEW_API_SETTINGS: Readonly<GatewaySettings> = {
  baseUrl: '',
  apiKey: '',
  chatModel: '',
  observerModel: '',
  imageModel: '',
  visionModel: '',
  ttsModel: '',
  asrModel: '',
  videoModel: '',
  sfxModel: '',
  voiceCloneModel: '',
  ttsVoices: [...DEFAULT_TTS_VOICES],
};

export const DEFAULT_LOCAL_ASR_SETTINGS: Readonly<LocalAsrSettings> = {
  enabled: false,
  modelPath: '',
  modelDownloaded: false,
};

export const DEFAULT_INSPIRATION_AD_FILTER: Readonly<{ enabled: boolean; customKeywords: string[] }> = {
  enabled: true,
  customKeywords: [],
};

export const DEFAULT_RESOLVE_MCP_SETTINGS: Readonly<ResolveMcpSettings> = {
  enabled: false,
  consentAccepted: false,
};

/** The tool servers that come with the program, by their names in `mcpServers` and among the running ones. */
export const BROWSER_CONTROL_SERVER_NAME = 'browser-control';
export const RESOLVE_MCP_SERVER_NAME = 'davinci-resolve';

/**
 * The call precedes the helper's text, which works because function declarations are hoisted; a
 * const arrow function would throw here.
 */
export const DEFAULT_PROXY_ROUTES: readonly ProxyRouteConfig[] = [
  route('/images/generations', 'gpt-image-2'),
  route('/audio/speech', 'cosyvoice-v2'),
  { ...route('/video/generations', ''), extraHeaders: { 'X-DashScope-Async': 'enable' } },
];

function route(endpoint: string, model: string): ProxyRouteConfig {
  return { endpoint, provider: 'newapi', baseUrl: '', apiKey: '', model, enabled: true };
}
