import type { AccountUsage, GatewayUsageSummary } from '../../common/account';
import type {
  AppSettings,
  ModelCatalogEntry,
  PreflightReport,
  RemovedModelSetting,
  TtsVoice,
} from '../../common/settings';
import type { IpcResult } from '../envelope';

/** Where the gateway's address and key come from; of the key only a masked preview. */
type ShownCredentials = IpcResult<{ source: 'supabase' | 'local'; baseUrl: string; apiKey: string }>;
/** The catalog, and the choices that were taken out of the settings because it no longer offers them. */
type ModelCatalog = { models: ModelCatalogEntry[]; removedInvalidModels: RemovedModelSetting[] };

export interface SettingsRequests {
  /** Keys show as placeholders. */
  'settings:get': { ask: unknown; answer: IpcResult<AppSettings> };
  /**
   * `base` is the record the window started from: only what differs from it is written. Without one, a whole record is
   * compared with what the window read last, and a few keys alone are written as they are.
   */
  'settings:save': {
    ask: { settings: AppSettings; base?: Partial<AppSettings> };
    answer: IpcResult<AppSettings>;
  };
  'settings:validateApiKey': {
    ask: { apiKey?: string; service?: string; baseUrl?: string };
    answer: IpcResult<{ valid: boolean }>;
  };
  /**
   * The names that the user's own gateway lists: that of the settings, or the one whose access is given. None while the
   * account's is in use.
   */
  'settings:listGatewayModels': {
    ask: { apiKey?: string; baseUrl?: string } | undefined;
    answer: IpcResult<string[]>;
  };
  'settings:getNewApiCredentials': { ask: unknown; answer: ShownCredentials };
  'settings:resetNewApiCredentials': { ask: unknown; answer: ShownCredentials };
  'settings:getNewApiUsage': { ask: unknown; answer: IpcResult<GatewayUsageSummary> };
  'settings:getNewApiAccountUsage': { ask: { days?: number }; answer: IpcResult<AccountUsage> };

  /** Tests the settings it carries, not the stored ones. Their key may be a placeholder, if the address is the stored one. */
  'validation:run-preflight': {
    ask: { settings: AppSettings; testAudioPath?: string; projectDir?: string };
    answer: IpcResult<PreflightReport>;
  };

  /** These four answer plainly, and fail as requests. */
  'voices:fetch': { ask: undefined; answer: TtsVoice[] };
  'voices:refresh': { ask: undefined; answer: TtsVoice[] };
  'models:fetch': { ask: undefined; answer: ModelCatalog };
  'models:refresh': { ask: undefined; answer: ModelCatalog };
}
