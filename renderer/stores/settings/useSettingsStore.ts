import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import type { AccountUsage, GatewayUsageSummary } from '../../../common/account';
import { messageOf } from '../../../common/errors';
import { isSame } from '../../../common/json';
import {
  type AppSettings,
  LIP_SYNC_MODEL,
  type ModelCatalogEntry,
  type ModelType,
  MULTI_DIALOGUE_MODEL_ID,
  modelsOfType,
  type Theme,
  type TtsVoice,
} from '../../../common/settings';
import { chooseUiLanguage } from '../../../common/text';
import { setUiLanguage, t } from '../../language';
import { dataOf } from '../dataOf';
import { keptFieldsStorage } from '../keptFieldsStorage';
import { latestOnly } from '../latestOnly';
import { loadInto } from '../loadInto';
import { onAccountChange } from '../projects/onAccountChange';
import { storeText } from '../storedTexts';
import { notifyRemovedInvalidModels } from './modelSettings';

/** Written after every save: other windows hear of it, and read the settings anew. */
const SAVED_KEY = 'tessaloom-settings-saved';

const beginGatewayList = latestOnly();

export const THEME_MODES = ['light', 'dark', 'system'] as const satisfies readonly Theme[];

interface Facts {
  settings: AppSettings | null;
  theme: Theme;
  isLoading: boolean;
  /** Null until the catalog was asked for. */
  availableModels: ModelCatalogEntry[] | null;
  /** What the user's own gateway lists: names alone, so none of them is ever used unasked. */
  gatewayModels: string[];
  modelsLoading: boolean;
  modelsError: string | null;
  /** Where the gateway's address and key come from. */
  newApiSource: 'supabase' | 'local' | null;
  /** The masked form; the key itself stays in the main process. */
  newApiResolvedKey: string | null;
  newApiResolvedUrl: string | null;
  credentialsLoading: boolean;
  credentialsError: string | null;
  newApiUsageData: GatewayUsageSummary | null;
  usageLoading: boolean;
  usageError: string | null;
  newApiAccountUsageData: AccountUsage | null;
  accountUsageLoading: boolean;
  accountUsageError: string | null;
}

export interface Availability {
  available: boolean;
  error?: string;
}

type Look = Pick<AppSettings, 'theme' | 'language'>;

interface Verbs {
  loadSettings(): Promise<AppSettings>;
  /**
   * Writes what was changed in `settings`, and nothing else. A screen that edits a copy of its own passes the
   * record its copy was made of as `base`.
   */
  saveSettings(settings: AppSettings, base?: AppSettings): Promise<AppSettings>;
  loadVoices(): Promise<void>;
  refreshVoices(): Promise<void>;
  validateApiKey(key: string, service?: string, baseUrl?: string): Promise<boolean>;
  loadModels(): Promise<void>;
  refreshModels(): Promise<void>;
  /** For a gateway whose access may not be saved yet. */
  listGatewayModels(access?: { apiKey?: string; baseUrl?: string }): Promise<string[]>;
  /** Keeps the last list where the gateway does not answer. */
  loadGatewayModels(): Promise<void>;
  ensureModelsLoaded(): Promise<void>;
  getModelsByType(type: ModelType): ModelCatalogEntry[];
  fetchNewApiCredentials(): Promise<void>;
  resetNewApiCredentials(): Promise<void>;
  fetchNewApiUsage(): Promise<void>;
  fetchNewApiAccountUsage(): Promise<void>;
  /** Shows the theme; keeping it in the settings file is up to `saveSettings`. */
  setTheme(theme: Theme): void;
  /** Shows a theme or language at once, and keeps it. */
  chooseLook(look: Look): Promise<void>;
  cycleTheme(): void;
  checkInfinitalkAvailable(): Promise<Availability>;
  checkIndextts2McAvailable(): Promise<Availability>;
}

const INITIAL: Facts = {
  settings: null,
  theme: 'system',
  isLoading: false,
  availableModels: null,
  gatewayModels: [],
  modelsLoading: false,
  modelsError: null,
  newApiSource: null,
  newApiResolvedKey: null,
  newApiResolvedUrl: null,
  credentialsLoading: false,
  credentialsError: null,
  newApiUsageData: null,
  usageLoading: false,
  usageError: null,
  newApiAccountUsageData: null,
  accountUsageLoading: false,
  accountUsageError: null,
};

/** The application's settings, its model catalog and the gateway's facts, as this window last heard of them. */
export const useSettingsStore = create<Facts & Verbs>()(
  persist(
    (set, get) => {
      /** The record as the main process last gave it: what a save is compared with. */
      let known: AppSettings | null = null;

      function take(settings: AppSettings): AppSettings {
        known = settings;
        set({ settings, theme: settings.theme ?? 'system' });
        return settings;
      }

      async function whileLoading<Result>(work: () => Promise<Result>): Promise<Result> {
        set({ isLoading: true });
        try {
          return await work();
        } finally {
          set({ isLoading: false });
        }
      }

      function takeVoices(ttsVoices: TtsVoice[]): void {
        const withVoices = (settings: AppSettings) => ({
          ...settings,
          newApi: { ...settings.newApi, ttsVoices },
        });
        const { settings } = get();
        if (!settings) return;
        // The list comes from the catalog: it is no change of the user's, so no save must carry it.
        known &&= withVoices(known);
        set({ settings: withVoices(settings) });
      }

      async function fetchModels(request: typeof appBridge.models.fetch, fallback: string): Promise<void> {
        set({ modelsLoading: true, modelsError: null });
        try {
          const { models, removedInvalidModels = [] } = await request();
          set({ availableModels: models, modelsLoading: false });
          if (removedInvalidModels.length === 0) return;
          const answer = await appBridge.settings.get();
          if (answer.success && answer.data) take(answer.data);
          notifyRemovedInvalidModels(removedInvalidModels);
        } catch (error) {
          set({ modelsLoading: false, modelsError: messageOf(error, fallback) });
          throw error;
        }
      }

      function takeCredentials(
        request: ReturnType<typeof appBridge.settings.getNewApiCredentials>,
        fallback: string,
      ): Promise<void> {
        const progress = { loading: 'credentialsLoading', error: 'credentialsError' } as const;
        return loadInto(set, progress, request, fallback, ({ source, apiKey, baseUrl }) => ({
          newApiSource: source,
          newApiResolvedKey: apiKey,
          newApiResolvedUrl: baseUrl,
        }));
      }

      /** `texts` is the part of the string table with the feature's own words for a missing model. */
      async function checkModel(id: string, type: ModelType, texts: string): Promise<Availability> {
        if (!get().availableModels) await get().loadModels();
        const { availableModels } = get();
        if (!availableModels) return { available: false, error: t(`${texts}.modelListFailed`) };
        const isOffered = availableModels.some((model) => model.id === id && model.type === type);
        return isOffered ? { available: true } : { available: false, error: t(`${texts}.modelUnavailable`) };
      }

      return {
        ...INITIAL,
        loadSettings: () =>
          whileLoading(async () => {
            const settings = take(dataOf(await appBridge.settings.get(), 'Failed to load settings'));
            // A file without one means the same here, in the main process and on the settings page.
            setUiLanguage(chooseUiLanguage(settings.language));
            return settings;
          }),
        saveSettings: (settings, base = known ?? get().settings ?? undefined) =>
          whileLoading(async () => {
            const stored = take(
              dataOf(await appBridge.settings.save({ settings, base }), 'Failed to save settings'),
            );
            storeText(SAVED_KEY, String(Date.now()));
            if (!isSame(accessOf(settings), base && accessOf(base))) {
              set({ gatewayModels: [] });
              void get().loadGatewayModels();
            }
            return stored;
          }),

        async loadVoices() {
          takeVoices(await appBridge.voices.fetch());
        },
        async refreshVoices() {
          const voices = await appBridge.voices.refresh();
          if (voices.length === 0) throw new Error('No voices returned from Supabase');
          takeVoices(voices);
        },
        async validateApiKey(apiKey, service = 'newApi', baseUrl) {
          const answer = await appBridge.settings.validateApiKey({ apiKey, service, baseUrl });
          return dataOf(answer, 'Failed to validate API key').valid;
        },

        loadModels: () => fetchModels(appBridge.models.fetch, 'Failed to fetch models').catch(() => {}),
        refreshModels: () => fetchModels(appBridge.models.refresh, 'Failed to refresh models'),
        async listGatewayModels(access) {
          return dataOf(await appBridge.settings.listGatewayModels(access), 'Failed to list models');
        },
        async loadGatewayModels() {
          const isLast = beginGatewayList();
          const gatewayModels = await get()
            .listGatewayModels()
            .catch(() => undefined);
          // A slow answer may be that of the gateway before.
          if (gatewayModels && isLast()) set({ gatewayModels });
        },
        async ensureModelsLoaded() {
          const { modelsLoading, availableModels, loadModels, gatewayModels, loadGatewayModels } = get();
          if (gatewayModels.length === 0) void loadGatewayModels();
          if (!modelsLoading && !availableModels) await loadModels();
        },
        getModelsByType: (type) => modelsOfType(get().availableModels ?? [], type),

        fetchNewApiCredentials: () =>
          takeCredentials(appBridge.settings.getNewApiCredentials(), 'Failed to fetch credentials'),
        resetNewApiCredentials: () =>
          takeCredentials(appBridge.settings.resetNewApiCredentials(), 'Failed to reset credentials'),
        fetchNewApiUsage: () =>
          loadInto(
            set,
            { loading: 'usageLoading', error: 'usageError' },
            appBridge.settings.getNewApiUsage(),
            'Failed to fetch usage data',
            (newApiUsageData) => ({ newApiUsageData }),
          ),
        fetchNewApiAccountUsage: () =>
          loadInto(
            set,
            { loading: 'accountUsageLoading', error: 'accountUsageError' },
            appBridge.settings.getNewApiAccountUsage({ days: 7 }),
            'Failed to fetch account usage',
            (newApiAccountUsageData) => ({ newApiAccountUsageData }),
          ),

        setTheme: (theme) => set(({ settings }) => ({ theme, settings: settings && { ...settings, theme } })),
        async chooseLook(look) {
          if (look.language) setUiLanguage(look.language);
          if (look.theme) get().setTheme(look.theme);
          // The choice alone. Compared with a record from before the last choice, it could pass for no change.
          const answer = await appBridge.settings.save({ settings: look as AppSettings });
          take(dataOf(answer, 'Failed to save settings'));
          storeText(SAVED_KEY, String(Date.now()));
        },
        cycleTheme() {
          const next = (THEME_MODES.indexOf(get().theme) + 1) % THEME_MODES.length;
          get().setTheme(THEME_MODES[next] ?? 'light');
        },

        checkInfinitalkAvailable: () => checkModel(LIP_SYNC_MODEL, 'video', 'canvas.digitalHuman'),
        checkIndextts2McAvailable: () =>
          checkModel(MULTI_DIALOGUE_MODEL_ID, 'voice-clone', 'canvas.aiMultiDialogue'),
      };
    },
    {
      name: 'tessaloom-settings',
      version: 1,
      partialize: ({ settings, theme }) => ({ settings, theme }),
      storage: keptFieldsStorage<Pick<Facts, 'settings' | 'theme'>>(({ settings, theme }) => ({
        settings: settings && withoutSecrets(settings),
        theme,
      })),
      migrate: (stored) => {
        const { availableModels: _, ...kept } = stored as Facts;
        return kept;
      },
    },
  ),
);

onAccountChange(() =>
  useSettingsStore.setState({
    newApiSource: null,
    newApiResolvedKey: null,
    newApiResolvedUrl: null,
    newApiUsageData: null,
    newApiAccountUsageData: null,
    gatewayModels: [],
  }),
);

const accessOf = ({ newApi }: AppSettings) => [newApi?.baseUrl, newApi?.apiKey];

/** Calls back when another window has saved settings. */
export function onSettingsSavedElsewhere(listener: () => void): void {
  addEventListener('storage', ({ key }) => key === SAVED_KEY && listener());
}

/**
 * What a window may leave in local storage. Keys lie in the key store, but the environment, headers and
 * arguments of tool servers and routes hold secrets too: those lists wait for the main process.
 */
function withoutSecrets({ connectors: _, ...settings }: AppSettings): AppSettings {
  return {
    ...settings,
    newApi: { ...settings.newApi, apiKey: '' },
    searxng: { ...settings.searxng, key: '' },
    mcpServers: [],
    proxyRoutes: [],
  };
}
