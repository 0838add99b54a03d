import type { Database } from '../../platform/database';
import { setCompositionLinter } from '../projects';
import { taskQueueService } from '../tasks';
import { startFontCatalog } from './fonts';
import { lintComposition } from './lint/lintComposition';
import { cancelDirectRender } from './registerZeravuraruHandlers';
import { zeravuraruRenderHandler } from './render/renderTask';
import { closeAllStudios } from './studio/studioSessions';

/** To be called before the task queue resumes older tasks. Returns the way to stop what runs. */
export function startCompositions(database: Database): () => Promise<void> {
  setCompositionLinter(lintComposition);
  taskQueueService.registerHandler(zeravuraruRenderHandler);
  startFontCatalog(database);
  return async () => {
    cancelDirectRender();
    await closeAllStudios();
  };
}
