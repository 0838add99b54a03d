import type { Database } from '../../platform/database';
import { setCompositionLinter } from '../projects';
import { taskQueueService } from '../tasks';
import { startFontCatalog } from './fonts';
import { lintComposition } from './lint/lintComposition';
import { cancelDirectRender } from './registerZeravuraruHandlers';
import { zeravuraruRenderHandler } from './render/renderTask';
import { closeAllStudios } from './studio/studioSessions';

/** Comes before the task queue goes on with older tasks. The answer ends what runs. */
export function startCompositions(database: Database): () => Promise<void> {
  setCompositionLinter(lintComposition);
  taskQueueService.registerHandler(zeravuraruRenderHandler);
  startFontCatalog(database);
  return async () => {
    cancelDirectRender();
    await closeAllStudios();
  };
}
