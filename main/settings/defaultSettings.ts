import { join } from 'node:path';
import {
  type AppSettings,
  DEFAULT_INSPIRATION_AD_FILTER,
  DEFAULT_LOCAL_ASR_SETTINGS,
  DEFAULT_NEW_API_SETTINGS,
  DEFAULT_PROXY_ROUTES,
  DEFAULT_RESOLVE_MCP_SETTINGS,
  DEFAULT_TTS_VOICES,
  type TtsVoice,
} from '../../common/settings';
import { getAppDir } from '../folders';
import { trimTrailingSlashes } from '../remote';
import { serviceConfig } from '../service-config';
import { getDefaultNewApiBaseUrl } from './baseUrl';

/** What a new installation starts with. */
export function buildDefaultSettings(): AppSettings {
  const defaults: AppSettings = {
    newApi: {
      ...DEFAULT_NEW_API_SETTINGS,
      baseUrl: getDefaultNewApiBaseUrl(),
      ttsVoices: builtInVoices(),
      // Not among the defaults that fill in what an older file lacks: there it would take the music away.
      musicModel: '',
    },
    localAsr: { ...DEFAULT_LOCAL_ASR_SETTINGS, modelPath: defaultModelPath() },
    searxng: { source: 'manual', key: '', baseUrl: serviceConfig().searchBaseUrl },
    mcpServers: [],
    proxyRoutes: [...DEFAULT_PROXY_ROUTES],
    outputDir: join(getAppDir(), 'output'),
    projectDir: '',
    defaultResolution: '1920x1080',
    defaultVoice: 'Cherry',
    theme: 'system',
    language: 'zh',
    notifications: { enabled: true },
    onboardingCompleted: false,
    observabilityEnabled: false,
    inspirationAdFilter: DEFAULT_INSPIRATION_AD_FILTER,
    resolveMcp: DEFAULT_RESOLVE_MCP_SETTINGS,
  };
  return structuredClone(defaults);
}

/** Where the local speech model lies when the settings name no folder. */
export function defaultModelPath(): string {
  return join(getAppDir(), 'models');
}

/** The three voices that are always offered, each with its sample where samples are set up. */
export function builtInVoices(): TtsVoice[] {
  const samples = trimTrailingSlashes(serviceConfig().voiceSamplesBaseUrl);
  return DEFAULT_TTS_VOICES.map((voice) =>
    samples ? { ...voice, previewUrl: `${samples}/${encodeURIComponent(voice.name)}.mp3` } : { ...voice },
  );
}
