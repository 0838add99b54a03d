import { DEFAULT_NEW_API_SETTINGS } from '../../common/settings';
import type { MemoryOptions } from '../../platform/agents';
import { gatewayUrl } from '../remote';

/** Marks a model of the gateway, whatever provider its id names. */
const CUSTOM = 'custom/';

/** The model that condenses long threads, for all agents. It follows the settings while the program runs. */
const observer = { id: DEFAULT_NEW_API_SETTINGS.observerModel, url: '', apiKey: '' };

export function toCustomModelId(modelId: string): string {
  const id = modelId.trim();
  return id.startsWith(CUSTOM) ? id : CUSTOM + id;
}

/** The observer's own model when one is chosen, else the one that chats. */
export function resolveObserverModelId(modelId = '', chatModel = ''): string {
  return toCustomModelId(modelId.trim() || chatModel.trim() || DEFAULT_NEW_API_SETTINGS.observerModel);
}

/** An id without a name leaves the model that is set: a catalog that has not loaded takes no observer away. */
export function setObserverModelId(modelId: string): void {
  const id = modelId.trim();
  if (id && id !== CUSTOM) observer.id = id;
}

export function setObserverModelEndpoint(baseUrl: string, apiKey: string): void {
  observer.url = gatewayUrl(baseUrl, '/v1');
  observer.apiKey = apiKey.trim();
}

/** How the agents remember. Built once; the observer model is looked up at each use. */
export function buildMemoryOptions(): MemoryOptions {
  return {
    lastMessages: 20,
    observationalMemory: {
      model: () => (observer.id && observer.url && observer.apiKey ? { ...observer } : observer.id),
      observation: {
        attachments: false,
        messageTokens: 30_000,
        blockFactor: 1.5,
        bufferWhileIdle: true,
        instruction: OBSERVER_INSTRUCTION,
      },
      reflection: { observationTokens: 40_000 },
    },
  };
}

const OBSERVER_INSTRUCTION = `Put the durable state of the project first:
- paths of its artifacts: research.md, script.md, storyboard.md, canvas.json
- asset:// URLs
- validation errors that are still open
- render tasks in progress
- corrections the user asked for
Give less weight to:
- tool-call payloads that repeat
- summaries of delegated work that already stands on disk
- status metadata of the memory itself`;
