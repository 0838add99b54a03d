import { dataOf } from '../../stores';

/** A document by its place in the project, or in one of its episodes. */
export interface Target {
  /** The main process keeps a header in the project's own document of a stage. */
  stageId?: string;
  path: string;
  episodeId?: string;
}

export async function hasDocument(projectId: string, { path, episodeId }: Target): Promise<boolean> {
  return dataOf(await appBridge.file.exists({ projectId, path, episodeId }), 'No answer').exists;
}

/** In place of what the document held. Throws the reason when it cannot be written. */
export async function writeDocument(
  projectId: string,
  { stageId, path, episodeId }: Target,
  content: string,
): Promise<void> {
  const failed = 'Failed to save';
  if (stageId && !episodeId) {
    const save = { projectId, stageId, content, mode: 'replace' as const };
    dataOf(await appBridge.pipeline.saveStageDocument(save), failed);
  } else dataOf(await appBridge.file.save({ projectId, path, episodeId, content }), failed);
}
