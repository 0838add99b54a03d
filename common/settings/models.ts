import type { GatewaySettings } from './AppSettings';

export type ModelType = 'chat' | 'image' | 'vision' | 'tts' | 'asr' | 'video' | 'sfx' | 'voice-clone';

export interface ModelCatalogEntry {
  /** The gateway's model id. */
  id: string;
  displayName: string;
  description?: string;
  type: ModelType;
  /** "recommended" sorts first. */
  tags: string[];
  sortOrder: number;
}

/** What kind of model each model key of the gateway settings names. */
export const MODEL_SETTING_TYPES = {
  chatModel: 'chat',
  observerModel: 'chat',
  imageModel: 'image',
  visionModel: 'vision',
  ttsModel: 'tts',
  asrModel: 'asr',
  videoModel: 'video',
  sfxModel: 'sfx',
  voiceCloneModel: 'voice-clone',
} as const satisfies Partial<Record<keyof GatewaySettings, ModelType>>;

export type ModelSettingKey = keyof typeof MODEL_SETTING_TYPES;
export const MODEL_SETTING_KEYS = Object.keys(MODEL_SETTING_TYPES) as ModelSettingKey[];

const chineseOrder = new Intl.Collator('zh');

/** Recommended models first, then by sort order, then by name. */
export function sortCatalogModels(entries: readonly ModelCatalogEntry[]): ModelCatalogEntry[] {
  const rank = (entry: ModelCatalogEntry) => (entry.tags.includes('recommended') ? 0 : 1);
  return [...entries].sort(
    (a, b) =>
      rank(a) - rank(b) || a.sortOrder - b.sortOrder || chineseOrder.compare(a.displayName, b.displayName),
  );
}

export function modelsOfType(entries: readonly ModelCatalogEntry[], type: ModelType): ModelCatalogEntry[] {
  return sortCatalogModels(entries.filter((entry) => entry.type === type));
}

/** They do one thing only: music, upscaling, lips, dialogues. The nodes that are made for it name them. */
const SPECIALISTS = ['ace-step-1.5', 'seedvr2', 'infinitalk', 'indextts2-mc'];

/** The catalog's first of a type that can do what is usually asked of the type; "" when it has none. */
export function defaultModelOfType(entries: readonly ModelCatalogEntry[], type: ModelType): string {
  const offered = modelsOfType(entries, type);
  const usual = offered.find(({ id }) => !SPECIALISTS.includes(id.trim().toLowerCase()));
  return (usual ?? offered[0])?.id ?? '';
}

/** The model to use for a key: the configured id, whether the catalog knows it or not, else the catalog's default. */
export function pickModelForSetting(
  key: ModelSettingKey,
  settings: Partial<GatewaySettings> | null | undefined,
  catalog: readonly ModelCatalogEntry[] | null | undefined,
): string {
  const chosen = settings?.[key]?.trim() || (key === 'observerModel' && settings?.chatModel?.trim());
  return chosen || defaultModelOfType(catalog ?? [], MODEL_SETTING_TYPES[key]);
}

/** A choice that the catalog no longer offers for its kind of model. */
export interface RemovedModelSetting {
  key: ModelSettingKey;
  modelId: string;
  expectedType: ModelType;
}

const RETIRED_MODEL_IDS: Partial<Record<ModelSettingKey, Record<string, string>>> = {
  videoModel: { 'ltx2.3-relay': 'ltx2.3', 'runninghub/ltx2.3-relay': 'ltx2.3' },
};

/** A copy in which retired ids are replaced by their successors. */
export function migrateModelIds(settings: Partial<GatewaySettings>): Partial<GatewaySettings> {
  const migrated = { ...settings };
  for (const key of MODEL_SETTING_KEYS) {
    const successor = RETIRED_MODEL_IDS[key]?.[migrated[key]?.trim() ?? ''];
    if (successor) migrated[key] = successor;
  }
  return migrated;
}

export function findInvalidModelSettings(
  settings: Partial<GatewaySettings> | undefined,
  catalog: readonly ModelCatalogEntry[],
): RemovedModelSetting[] {
  if (!settings || catalog.length === 0) return [];
  return MODEL_SETTING_KEYS.flatMap((key) => {
    const modelId = settings[key]?.trim();
    const expectedType = MODEL_SETTING_TYPES[key];
    const isOffered = catalog.some((entry) => entry.type === expectedType && entry.id === modelId);
    return modelId && !isOffered ? [{ key, modelId, expectedType }] : [];
  });
}

/** Replaces retired ids and empties the choices that the catalog does not offer. */
export function dropInvalidModelSettings(
  settings: Partial<GatewaySettings>,
  catalog: readonly ModelCatalogEntry[],
): { settings: Partial<GatewaySettings>; removed: RemovedModelSetting[] } {
  const migrated = migrateModelIds(settings);
  const removed = findInvalidModelSettings(migrated, catalog);
  for (const { key } of removed) migrated[key] = '';
  return { settings: migrated, removed };
}

export function modelSettingsChanged(
  before: Partial<GatewaySettings>,
  after: Partial<GatewaySettings>,
): boolean {
  return MODEL_SETTING_KEYS.some((key) => (before[key] ?? '') !== (after[key] ?? ''));
}
