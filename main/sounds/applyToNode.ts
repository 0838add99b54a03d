import { type NodeResult, withTaskResult } from '../../common/canvas';
import { changeCanvasNode, locateCanvas } from '../projects';
import { broadcastNodePatch } from '../tasks';
import { SfxCatalogMaterializeError } from './catalog/SfxCatalogMaterializeError';
import type { PlacedSound } from './catalog/SfxCatalogService';
import { sfxCatalogService } from './sfxCatalog';

export interface SoundNodePlace {
  projectId: string;
  nodeId: string;
  /** The episode that a series shows when absent. */
  episodeId?: string;
}

/**
 * Puts a sound of the library into a sound-effect node: its file into the project, its address into the canvas. The
 * windows are told in any case, because one of them may hold the node unsaved; `isStored` says whether the file does.
 */
export async function applyToNode(
  entryId: string,
  place: SoundNodePlace,
  { overwrite = true }: { overwrite?: boolean } = {},
): Promise<PlacedSound & { resultDuration: number; isStored: boolean }> {
  if (!sfxCatalogService) throw new Error('SFX catalog unavailable');
  const entry = sfxCatalogService.getEntryById(entryId);
  if (!entry) throw new SfxCatalogMaterializeError('NOT_FOUND', `SFX catalog entry not found: ${entryId}`);
  const { episodeId } = await locateCanvas(place.projectId, place.episodeId);
  const sound = await (overwrite
    ? sfxCatalogService.refreshLocalAsset(entry, place.projectId)
    : sfxCatalogService.materializeEntry(entryId, place.projectId));
  const resultDuration = entry.durationSeconds;
  const isStored = await showInNode({ ...place, episodeId }, sound.assetUrl, resultDuration);
  return { ...sound, resultDuration, isStored };
}

/** Answers whether the stored canvas has the node. */
export async function showInNode(
  place: SoundNodePlace,
  resultAudioPath: string,
  resultDuration: number,
): Promise<boolean> {
  const { projectId, episodeId, nodeId } = place;
  const result: NodeResult = { status: 'done', resultAudioPath, resultDuration };
  const isStored = await changeCanvasNode(place, (node) => {
    if (node.type !== 'aiSfx') throw new Error(`Node ${nodeId} is not a sound-effect node`);
    return withTaskResult(node, result);
  });
  broadcastNodePatch('onAiSfxPatched', { projectId, episodeId, patch: { nodeId, ...result } });
  return isStored;
}
