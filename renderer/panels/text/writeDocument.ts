import type { ProjectFile } from '../../../common/project';
import { dataOf } from '../../stores';

/** A document where it lies. */
export interface Target extends ProjectFile {
  /** The main process keeps a header in the document of a stage. */
  stageId?: string;
}

export async function hasDocument({ stageId: _, ...file }: Target): Promise<boolean> {
  return dataOf(await appBridge.file.exists(file), 'No answer').exists;
}

/** In place of what the document held. Throws the reason when it cannot be written. */
export async function writeDocument({ stageId, path, ...place }: Target, content: string): Promise<void> {
  const failed = 'Failed to save';
  if (stageId) {
    const save = { ...place, stageId, content, mode: 'replace' as const };
    dataOf(await appBridge.pipeline.saveStageDocument(save), failed);
  } else dataOf(await appBridge.file.save({ ...place, path, content }), failed);
}
