import { AsyncLocalStorage } from 'node:async_hooks';
import { pickModelForSetting } from '../../common/settings';
import type { ModelEndpoint } from '../../platform/agents';
import {
  resolveObserverModelId,
  setObserverModelEndpoint,
  setObserverModelId,
  toCustomModelId,
} from '../memory';
import { gatewayUrl } from '../remote';
import {
  getKnownModelSettings,
  getModelSettings,
  getSettings,
  modelService,
  renewNewApiCredentials,
  resolveNewApiCredentials,
} from '../settings';

/** The gateway and model with which agents think. Fields are missing where nothing is set up. */
export interface LlmConfig {
  model?: string;
  key?: string;
  baseUrl?: string;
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
  try {
    const [newApi, credentials] = await Promise.all([getModelSettings(), resolveNewApiCredentials()]);
    const model = pickModelForSetting('chatModel', newApi, modelService.getCachedModels());
    const baseUrl = credentials.baseUrl || newApi.baseUrl || '';
    if (!baseUrl.trim() || !credentials.apiKey.trim()) {
      console.warn('LLM config incomplete — baseUrl or apiKey is missing');
    }
    return { model, key: credentials.apiKey, baseUrl };
  } catch (error) {
    console.error('Failed to read LLM settings:', error);
    return {};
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

/** Where a model is asked. The address is empty while no gateway is set up. */
export function buildModelEndpoint({ model = '', key = '', baseUrl = '' }: LlmConfig): ModelEndpoint {
  return {
    id: toCustomModelId(model),
    url: addressOf(baseUrl),
    apiKey: key,
    async renewKey(refused) {
      const present = await renewNewApiCredentials(refused);
      return { url: addressOf(present.baseUrl), apiKey: present.apiKey };
    },
  };
}

function addressOf(baseUrl: string): string {
  return gatewayUrl(baseUrl, '/v1');
}

/** Whether the agents' steps are recorded. Read once, at the start. */
export async function isObservabilityEnabled(): Promise<boolean> {
  return (await getSettings()).observabilityEnabled === true;
}
