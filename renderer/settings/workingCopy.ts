import { presentFields } from '../../common/json';
import {
  type AppSettings,
  DEFAULT_INSPIRATION_AD_FILTER,
  DEFAULT_LOCAL_ASR_SETTINGS,
  DEFAULT_NEW_API_SETTINGS,
  DEFAULT_RESOLVE_MCP_SETTINGS,
  MODEL_SETTING_KEYS,
  type ModelCatalogEntry,
  mergeConnectorSettings,
  musicModelOf,
  pickModelForSetting,
} from '../../common/settings';
import { FALLBACK_LANGUAGE } from '../../common/text';

/** What a key that the loaded settings lack shows in the panel. */
const RENDERER_DEFAULT_SETTINGS = {
  newApi: DEFAULT_NEW_API_SETTINGS,
  localAsr: DEFAULT_LOCAL_ASR_SETTINGS,
  searxng: { source: 'manual', key: '', baseUrl: '' },
  mcpServers: [],
  proxyRoutes: [],
  outputDir: '',
  projectDir: '',
  defaultResolution: '1920x1080',
  defaultVoice: '',
  theme: 'system',
  language: FALLBACK_LANGUAGE,
  notifications: { enabled: false },
  onboardingCompleted: false,
  inspirationAdFilter: DEFAULT_INSPIRATION_AD_FILTER,
  resolveMcp: DEFAULT_RESOLVE_MCP_SETTINGS,
} as const;

/** Blocks whose fields are filled in one by one. */
const MERGED = ['newApi', 'searxng', 'resolveMcp'] as const;

/**
 * What the panel edits: a copy of its own in which every key that the panel shows has a value. Keys it does not
 * know stay as they are.
 */
export function normalizeSettingsDraft(loaded: AppSettings): AppSettings {
  const draft = { ...RENDERER_DEFAULT_SETTINGS, ...presentFields(loaded) } as unknown as AppSettings;
  for (const key of MERGED) {
    // The file's own fields come first, as they do after a save: another order would count as a change for ever.
    Object.assign(draft, { [key]: { ...loaded[key], ...RENDERER_DEFAULT_SETTINGS[key], ...loaded[key] } });
  }
  draft.connectors = mergeConnectorSettings(loaded.connectors);
  if (draft.agentConfigs) draft.agentConfigs = renameAgents(draft.agentConfigs);
  return JSON.parse(JSON.stringify(draft));
}

/** Two agents have had other ids, under which older files keep their instructions. */
function renameAgents(configs: NonNullable<AppSettings['agentConfigs']>): typeof configs {
  const renamed = { ...configs };
  const { 'asset-generation': assetGeneration, zeravurarus } = configs;
  if (assetGeneration) renamed['asset-graph-builder'] ??= assetGeneration;
  if (zeravurarus && !configs['video-editor']) {
    renamed['video-editor'] = zeravurarus;
    delete renamed.zeravurarus;
  }
  return renamed;
}

/** Whether the two differ in a setting that the panel shows. A value that only the draft was given is a difference too. */
export function isSettingsDirty(
  draft: AppSettings,
  saved: AppSettings,
  catalog: readonly ModelCatalogEntry[] | null,
): boolean {
  const shown = (settings: AppSettings) => JSON.stringify(listShownValues(settings, catalog));
  return shown(draft) !== shown(saved);
}

/** A key with `null` brings no button for saving: it is stored by itself, or has no field in the panel. */
function listShownValues(
  { newApi = {}, searxng = {}, localAsr = {}, ...settings }: AppSettings,
  catalog: readonly ModelCatalogEntry[] | null,
) {
  return {
    newApi: [
      newApi.baseUrl ?? '',
      newApi.apiKey ?? '',
      // An empty choice and the default that it stands for are the same.
      ...MODEL_SETTING_KEYS.map((key) => pickModelForSetting(key, newApi, catalog)),
      newApi.ownVoices ?? '',
      musicModelOf(newApi),
    ],
    searxng: [searxng.key ?? '', searxng.baseUrl ?? ''],
    localAsr: [localAsr.enabled ?? false, localAsr.modelPath ?? ''],
    notifications: settings.notifications?.enabled ?? false,
    proxyRoutes: settings.proxyRoutes ?? [],
    outputDir: settings.outputDir,
    projectDir: settings.projectDir,
    defaultResolution: settings.defaultResolution,
    theme: settings.theme,
    language: settings.language,
    agentConfigs: settings.agentConfigs ?? {},
    inspirationAdFilter: settings.inspirationAdFilter ?? {},
    resolveMcp: settings.resolveMcp ?? {},
    mcpServers: null,
    defaultVoice: null,
    onboardingCompleted: null,
    observabilityEnabled: null,
    activePersonaId: null,
    // See `hasConnectorChanges`.
    connectors: null,
  } satisfies Record<keyof AppSettings, unknown>;
}
