import { AsyncLocalStorage } from 'node:async_hooks';
import { ACCOUNT_DOWN } from '../../common/chat';
import { pickModelForSetting } from '../../common/settings';
import type { ModelEndpoint } from '../../platform/agents';
import { supabaseAuthService } from '../account';
import {
  resolveObserverModelId,
  setObserverModelEndpoint,
  setObserverModelId,
  toCustomModelId,
} from '../memory';
import { gatewayUrl } from '../remote';
import {
  findOtherModel,
  getKnownModelSettings,
  getModelSettings,
  getSettings,
  isAccountSilent,
  modelService,
  renewNewApiCredentials,
  replaceUnknownModel,
  resolveNewApiCredentials,
} from '../settings';

/** The gateway and model with which agents think. Fields are missing where nothing is set up. */
export interface LlmConfig {
  model?: string;
  key?: string;
  baseUrl?: string;
  /** How often somebody had signed in or out by then. */
  accountChanges?: number;
}

let accountChanges = 0;
/** Also the model that condenses talks goes by the account of this moment. */
function followAccount(): void {
  accountChanges += 1;
  // Once all others have heard of it, too.
  setImmediate(() => void refreshAgentLlmConfig());
}

let defaultLlmConfig: LlmConfig = {};
/** The configuration of the run that this code belongs to: two runs at once never mix theirs. */
const llmConfigStorage = new AsyncLocalStorage<LlmConfig>();

export function getCurrentLlmConfig(): LlmConfig {
  return llmConfigStorage.getStore() ?? defaultLlmConfig;
}

/** Everything that the work starts, at once or later, sees this configuration. */
export function runWithAgentLlmConfig<Result>(config: LlmConfig, work: () => Result): Result {
  return llmConfigStorage.run(config, work);
}

/** Runs the work with the settings of this moment, and with the given model in place of theirs. */
export async function withModels<Result>(
  model: string | undefined,
  work: () => Promise<Result>,
): Promise<Result> {
  const config = await refreshAgentLlmConfig();
  return runWithAgentLlmConfig(model?.trim() ? { ...config, model: model.trim() } : config, work);
}

/** Reads gateway and models anew, also the one that condenses long threads. Never fails. */
export async function refreshAgentLlmConfig(): Promise<LlmConfig> {
  defaultLlmConfig = await loadLlmConfigFromSettings();
  setObserverModelEndpoint(defaultLlmConfig.baseUrl ?? '', defaultLlmConfig.key ?? '');
  await refreshObserverModel().catch((error) => console.error('Failed to read LLM settings:', error));
  return defaultLlmConfig;
}

async function loadLlmConfigFromSettings(): Promise<LlmConfig> {
  supabaseAuthService.onAccountChange(followAccount);
  const known = { accountChanges };
  try {
    const [newApi, credentials] = await Promise.all([getModelSettings(), resolveNewApiCredentials()]);
    const model = pickModelForSetting('chatModel', newApi, modelService.getCachedModels());
    const baseUrl = credentials.baseUrl || newApi.baseUrl || '';
    if (!baseUrl.trim() || !credentials.apiKey.trim()) {
      console.warn('LLM config incomplete — baseUrl or apiKey is missing');
    }
    return { model, key: credentials.apiKey, baseUrl, ...known };
  } catch (error) {
    console.error('Failed to read LLM settings:', error);
    return known;
  }
}

/**
 * The model that condenses long threads: the chosen one, else the one that chats. Goes by what is known of the gateway, and
 * once more when the account's service has answered: whoever saves the settings does not wait for that.
 */
export async function refreshObserverModel(): Promise<string> {
  const id = takeObserverModel(await getKnownModelSettings());
  getModelSettings()
    .then(takeObserverModel)
    .catch((error) => console.error('Failed to read LLM settings:', error));
  return id;
}

function takeObserverModel(newApi: Awaited<ReturnType<typeof getModelSettings>>): string {
  const chatModel = pickModelForSetting('chatModel', newApi, modelService.getCachedModels());
  const id = resolveObserverModelId(newApi.observerModel?.trim() || chatModel, chatModel);
  setObserverModelId(id);
  return id;
}

/**
 * Where a model is asked. The address is empty while no gateway is set up. Once somebody has signed in or out, it is the one
 * of that moment. `onUnknown` hears of a model that the gateway does not know.
 */
export function buildModelEndpoint(
  config: LlmConfig,
  onUnknown?: (model: string) => Promise<void>,
): ModelEndpoint {
  let present = config;
  /** Where the run goes on since its key was refused. */
  let renewed: { baseUrl: string; apiKey: string } | undefined;
  const asked = () => {
    const { model = '', key: apiKey = '', baseUrl = '' } = present;
    return { key: 'chatModel' as const, model, gateway: renewed ?? { baseUrl, apiKey } };
  };
  function take(changed: LlmConfig): true {
    present = changed;
    Object.assign(endpoint, toEndpoint(changed));
    return true;
  }
  const endpoint: ModelEndpoint = {
    ...toEndpoint(config),
    async renewKey(refused) {
      renewed = await renewNewApiCredentials(refused);
      if (!renewed.apiKey && isAccountSilent()) throw new Error(ACCOUNT_DOWN);
      return { url: addressOf(renewed.baseUrl), apiKey: renewed.apiKey };
    },
    async follow() {
      const isOther = present.accountChanges !== undefined && present.accountChanges !== accountChanges;
      if (isOther) {
        const now = await refreshAgentLlmConfig();
        renewed = undefined;
        const isSamePlace = addressOf(now.baseUrl) === addressOf(present.baseUrl);
        const config = isSamePlace ? { ...now, model: present.model } : now;
        // The address alone opens nothing.
        take(config.key ? config : { ...config, baseUrl: '' });
      }
      if (!present.key && isAccountSilent()) throw new Error(ACCOUNT_DOWN);
      const model = await replaceUnknownModel(asked());
      return model ? take({ ...present, model }) : isOther;
    },
    async replaceModel(words) {
      const refused = asked();
      const model = await findOtherModel(refused, words);
      if (model === undefined) return undefined;
      await onUnknown?.(refused.model);
      return model !== '' && take({ ...present, model });
    },
  };
  return endpoint;
}

function toEndpoint({ model = '', key = '', baseUrl }: LlmConfig) {
  return { id: toCustomModelId(model), url: addressOf(baseUrl), apiKey: key };
}

function addressOf(baseUrl = ''): string {
  return gatewayUrl(baseUrl, '/v1');
}

/** Whether the agents' steps are recorded. Read once, at the start. */
export async function isObservabilityEnabled(): Promise<boolean> {
  return (await getSettings()).observabilityEnabled === true;
}
