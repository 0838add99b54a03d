import type { AnswerOf, AskOf } from '../../bridge';
import { enqueueSfxTask } from '../generation';
import { locateCanvas } from '../projects';
import { showInNode } from './applyToNode';
import { sfxCatalogService } from './sfxCatalog';

/** Gives a node the sound that it describes: one of the library where one fits, else a new one is ordered and paid for. */
export async function requestSfxGeneration(ask: AskOf<'sfx:generate'>): Promise<AnswerOf<'sfx:generate'>> {
  const { prompt, projectId, nodeId, skipCatalog } = ask;
  if (skipCatalog === true || !sfxCatalogService) return enqueueSfxTask(ask);
  await sfxCatalogService.ensureFilled().catch(() => undefined);
  const match = sfxCatalogService.findBestMatch({ prompt });
  if (!match) return enqueueSfxTask(ask);
  const { assetUrl } = await sfxCatalogService.ensureLocalAsset(match.entry, projectId);
  if (nodeId) {
    const { episodeId } = await locateCanvas(projectId, ask.episodeId);
    await showInNode({ projectId, nodeId, episodeId }, assetUrl, match.entry.durationSeconds);
  }
  return { success: true, assetUrl };
}
