import {
  defaultModelOfType,
  type GatewaySettings,
  type ModelCatalogEntry,
  type ModelSettingKey,
  type ModelType,
  pickModelForSetting,
  sortCatalogModels,
} from '../../../common/settings';
import { readHostedCatalog } from '../readHostedCatalog';

interface ModelRow {
  model_id: string;
  display_name: string;
  description: string | null;
  type: ModelType;
  tags: string[] | null;
  sort_order: number;
  enabled: boolean | null;
}

/** The hosted catalog of models, and the model to use where a setting is empty. */
export class ModelService {
  /** The last good answer. It outlives a sign-out, so that the defaults still resolve. */
  private cachedModels: ModelCatalogEntry[] | null = null;

  /** Null when signed out or when the backend does not answer; the reason is logged. */
  async fetchModels(): Promise<ModelCatalogEntry[] | null> {
    const columns = 'model_id, display_name, description, type, tags, sort_order, enabled';
    const rows = await readHostedCatalog<ModelRow>('Model', 'ai_models', columns);
    if (!rows) return null;
    this.cachedModels = sortCatalogModels(rows.map(toEntry));
    return this.cachedModels;
  }

  getCachedModels(): ModelCatalogEntry[] | null {
    return this.cachedModels;
  }

  async ensureCachedModels(): Promise<ModelCatalogEntry[]> {
    return this.cachedModels ?? (await this.fetchModels()) ?? [];
  }

  /** Empty when the catalog has no model of the type. */
  async getCatalogDefaultModel(type: ModelType): Promise<string> {
    return defaultModelOfType(await this.ensureCachedModels(), type);
  }

  async resolveModelSetting(key: ModelSettingKey, settings?: Partial<GatewaySettings>): Promise<string> {
    return pickModelForSetting(key, settings, await this.ensureCachedModels());
  }
}

function toEntry(row: ModelRow): ModelCatalogEntry {
  return {
    id: row.model_id,
    displayName: row.display_name,
    ...(row.description !== null && { description: row.description }),
    type: row.type,
    tags: row.tags ?? [],
    sortOrder: row.sort_order,
  };
}

export const modelService = new ModelService();
