import {
  type AppSettings,
  DEFAULT_INSPIRATION_AD_FILTER,
  DEFAULT_LOCAL_ASR_SETTINGS,
  DEFAULT_NEW_API_SETTINGS,
  DEFAULT_RESOLVE_MCP_SETTINGS,
  MODEL_SETTING_KEYS,
  type ModelCatalogEntry,
  pickModelForSetting,
} from '../../common/settings';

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
  language: 'zh',
  notifications: { enabled: false },
  onboardingCompleted: false,
  inspirationAdFilter: DEFAULT_INSPIRATION_AD_FILTER,
  resolveMcp: DEFAULT_RESOLVE_MCP_SETTINGS,
} as const;

/** Blocks whose fields are filled in one by one. */
const MERGED = ['newApi', 'searxng', 'resolveMcp'] as const;

/** A copy that the panel may edit: every key it shows has a value, and keys it does not know stay as they are. */
export function normalizeSettingsDraft(loaded: AppSettings): AppSettings {
  const present = Object.fromEntries(Object.entries(loaded).filter(([, value]) => value != null));
  const draft = { ...RENDERER_DEFAULT_SETTINGS, ...present } as unknown as AppSettings;
  for (const key of MERGED) {
    Object.assign(draft, { [key]: { ...RENDERER_DEFAULT_SETTINGS[key], ...loaded[key] } });
  }
  if (loaded.agentConfigs) draft.agentConfigs = renameAgents(loaded.agentConfigs);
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

/** Whether saving the draft would change something that the panel shows. */
export function isSettingsDirty(
  draft: AppSettings,
  saved: AppSettings,
  catalog: readonly ModelCatalogEntry[] | null,
): boolean {
  const differs = <Fact>(read: (settings: AppSettings) => Fact, otherwise?: Fact) =>
    JSON.stringify(read(draft) ?? otherwise) !== JSON.stringify(read(saved) ?? otherwise);
  return (
    differs(({ newApi }) => newApi?.baseUrl, '') ||
    differs(({ newApi }) => newApi?.apiKey, '') ||
    // An empty choice and the default that it stands for are the same.
    MODEL_SETTING_KEYS.some((key) => differs(({ newApi }) => pickModelForSetting(key, newApi, catalog))) ||
    differs(({ searxng }) => searxng?.key, '') ||
    differs(({ searxng }) => searxng?.baseUrl, '') ||
    differs(({ proxyRoutes }) => proxyRoutes, []) ||
    (['outputDir', 'projectDir', 'defaultResolution', 'theme', 'language'] as const).some((key) =>
      differs((settings) => settings[key]),
    ) ||
    differs(({ notifications }) => notifications?.enabled, false) ||
    differs(({ localAsr }) => localAsr?.enabled, false) ||
    differs(({ localAsr }) => localAsr?.modelPath, '') ||
    (['agentConfigs', 'inspirationAdFilter', 'resolveMcp'] as const).some((key) =>
      differs<object | undefined>((settings) => settings[key], {}),
    )
  );
}
