/*
 * Connects compositions to the rest of the program at startup: the linter, the handler of render
 * tasks and two catalogs that work on the database. The function it returns cancels a direct
 * render, then closes the previews.
 */
import type { Database } from '../../platform/database';
import { setCompositionLinter } from '../projects';
import { taskQueueService } from '../tasks';
import { startEffectPackCatalog } from './effects/effectPackCatalog';
import { startFontCatalog } from './fonts';
import { ZeravuraruLintService } from './lint/ZeravuraruLintService';
import { cancelDirectRender } from './registerZeravuraruHandlers';
import { zeravuraruRenderHandler } from './render/zeravuraruRenderHandler';
import { ZeravuraruStudioService } from './studio/ZeravuraruStudioService';

/** To be called before the task queue resumes older tasks. Returns the way to stop what runs. */
export function startCompositions(database: Database): () => Promise<void> {
  setCompositionLinter((folder) => new ZeravuraruLintService().lint(folder));
  taskQueueService.registerHandler(zeravuraruRenderHandler);
  startFontCatalog(database);
  startEffectPackCatalog(database);
  return async () => {
    cancelDirectRender();
    // Awaited, so the returned promise settles only after the previews have been closed.
    await ZeravuraruStudioService.closeAll();
  };
}
