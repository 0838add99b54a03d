import type {
  GatewaySettings,
  LocalAsrSettings,
  ProxyRouteConfig,
  ResolveMcpSettings,
  TtsVoice,
} from './AppSettings';

export const DEFAULT_TTS_VOICES: readonly TtsVoice[] = [
  {
    id: 'cosyvoice-v3.5-plus-bailian-854fdfd86c12430aabf39a9345ac3687',
    name: '脱口秀女演员',
    category: '旁白',
  },
  { id: 'cosyvoice-v3.5-plus-bailian-472ac6d51c6c48f192aabfcfce98a50d', name: '知性女性', category: '旁白' },
  { id: 'cosyvoice-v3.5-plus-bailian-1ae70ca3b68443899226c4cbfbdff9f9', name: '中年女性', category: '旁白' },
];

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

export const DEFAULT_PROXY_ROUTES: readonly ProxyRouteConfig[] = [
  route('/images/generations', 'gpt-image-2'),
  route('/audio/speech', 'cosyvoice-v2'),
  { ...route('/video/generations', ''), extraHeaders: { 'X-DashScope-Async': 'enable' } },
];

function route(endpoint: string, model: string): ProxyRouteConfig {
  return { endpoint, provider: 'newapi', baseUrl: '', apiKey: '', model, enabled: true };
}

export const PROMPT_GALLERY_PAGE_SIZE = 20;
export const PROMPT_GALLERY_SIGN_IN_TEXT = 'Sign in to browse prompts';

/** Two tool windows keep their media tasks under a project of their own name. */
export const MOTION_REPLICATE_TASK_LABEL = '动作复刻';
export const MOTION_REPLICATE_MAX_SEGMENT_SEC = 60;
export const MOTION_REPLICATE_PROJECT_ID = 'motion-replicate-tool';
export const AI_VIDEO_EDIT_TASK_LABEL = 'AI 视频编辑';
export const AI_VIDEO_EDIT_MAX_SEGMENT_SEC = 120;
export const AI_VIDEO_EDIT_PROJECT_ID = 'ai-video-edit-tool';
export const AI_VIDEO_EDIT_MODEL = 'quorvel-v2v';
