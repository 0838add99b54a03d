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
} as const satisfies Record<string, ModelType>;

export type ModelSettingKey = keyof typeof MODEL_SETTING_TYPES;
/** The gateway settings as far as they are about models. */
export type ModelChoices = Partial<Record<ModelSettingKey, string>>;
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

// Each of these does one thing only. The nodes and tools that are made for it name it; nothing else can use it.
export const AI_MUSIC_MODEL_ID = 'ace-step-1.5';
export const SEEDVR2_MODEL_ID = 'seedvr2';
export const LIP_SYNC_MODEL = 'infinitalk';
export const MULTI_DIALOGUE_MODEL_ID = 'indextts2-mc';
export const LTX_DIRECTOR_MODEL_ID = 'ltx2.3-director';
export const QUORVEL_STUDIO_MODEL_ID = 'quorvel-studio';
export const MOTION_REPLICATE_MODEL = 'scail2';
export const AI_VIDEO_EDIT_MODEL = 'quorvel-v2v';

const SPECIALISTS: readonly string[] = [
  AI_MUSIC_MODEL_ID,
  SEEDVR2_MODEL_ID,
  LIP_SYNC_MODEL,
  MULTI_DIALOGUE_MODEL_ID,
  LTX_DIRECTOR_MODEL_ID,
  QUORVEL_STUDIO_MODEL_ID,
  MOTION_REPLICATE_MODEL,
  AI_VIDEO_EDIT_MODEL,
];

/** Whether a model does one thing only, which no other can do. */
export const isSpecialist = (id: string) => SPECIALISTS.includes(id.trim().toLowerCase());

/** Those of a type that can do what is usually asked of the type. */
export function usualModelsOfType(
  entries: readonly ModelCatalogEntry[],
  type: ModelType,
): ModelCatalogEntry[] {
  return modelsOfType(entries, type).filter(({ id }) => !isSpecialist(id));
}

/** The first of them; "" when the catalog has none. */
export function defaultModelOfType(entries: readonly ModelCatalogEntry[], type: ModelType): string {
  return usualModelsOfType(entries, type)[0]?.id ?? '';
}

/**
 * The model to use for a key: the configured id, whether the catalog knows it or not, else the catalog's default. An
 * earlier version offered the specialists here, too: such a choice counts as none.
 */
export function pickModelForSetting(
  key: ModelSettingKey,
  settings: ModelChoices | null | undefined,
  catalog: readonly ModelCatalogEntry[] | null | undefined,
): string {
  const chosen = settings?.[key]?.trim() || (key === 'observerModel' && settings?.chatModel?.trim());
  return chosen && !isSpecialist(chosen)
    ? chosen
    : defaultModelOfType(catalog ?? [], MODEL_SETTING_TYPES[key]);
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
export function migrateModelIds<Settings extends ModelChoices>(settings: Settings): Settings {
  const migrated = { ...settings };
  for (const key of MODEL_SETTING_KEYS) {
    const successor = RETIRED_MODEL_IDS[key]?.[migrated[key]?.trim() ?? ''];
    if (successor) migrated[key] = successor;
  }
  return migrated;
}

export function findInvalidModelSettings(
  settings: ModelChoices | undefined,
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
export function dropInvalidModelSettings<Settings extends ModelChoices>(
  settings: Settings,
  catalog: readonly ModelCatalogEntry[],
): { settings: Settings; removed: RemovedModelSetting[] } {
  const migrated = migrateModelIds(settings);
  const removed = findInvalidModelSettings(migrated, catalog);
  for (const { key } of removed) migrated[key] = '';
  return { settings: migrated, removed };
}

export function modelSettingsChanged(before: ModelChoices, after: ModelChoices): boolean {
  return MODEL_SETTING_KEYS.some((key) => (before[key] ?? '') !== (after[key] ?? ''));
}
