/*
 * Answers a window's two requests for the model catalog. Both load the catalog, bring the stored
 * model choices in line with it and then have the agents take up the result. They differ in
 * failure: fetch logs the error and answers two empty lists, while refresh lets the error through
 * to the caller.
 */
import { IPC_CHANNELS } from '../../../bridge';
import type { ModelCatalogEntry, RemovedModelSetting } from '../../../common/settings';
import { registerIpcHandler } from '../../requests';
import { modelService } from './ModelService';
import { bringBackOwnModels, removeInvalidModelSettings } from './removeInvalidModelSettings';

interface CatalogAnswer {
  models: ModelCatalogEntry[];
  removedInvalidModels: RemovedModelSetting[];
}

/** `refreshAgentLlmConfig` lets the agents take up the models that the settings name now. */
export function registerModelHandlers(refreshAgentLlmConfig: () => unknown): void {
  registerIpcHandler(IPC_CHANNELS.models.fetch, async () => {
    const answer = await fetchCatalog().catch((error): CatalogAnswer => {
      console.error('[models:fetch] error:', error);
      return { models: [], removedInvalidModels: [] };
    });
    if (answer.models.length > 0) await refreshAgentLlmConfig();
    return answer;
  });

  registerIpcHandler(IPC_CHANNELS.models.refresh, async () => {
    const answer = await fetchCatalog({ isRequired: true });
    await refreshAgentLlmConfig();
    console.info(`[models:refresh] success: ${answer.models.length} models loaded`);
    return answer;
  });
}

async function fetchCatalog(options: { isRequired?: boolean } = {}): Promise<CatalogAnswer> {
  const models = await modelService.fetchModels();
  // Stands before the throws below, so that a required refresh which gets no catalog can still
  // give a signed-out user the names of his own gateway.
  if (!models) await bringBackOwnModels();
  if (!models && options.isRequired) throw new Error('Failed to refresh models from Supabase');
  // Null means that nothing could be read, an empty list that the read went well but gave no
  // enabled row.
  if (!models?.length && options.isRequired) throw new Error('No models returned from Supabase');
  return { models: models ?? [], removedInvalidModels: await removeInvalidModelSettings(models ?? []) };
}
