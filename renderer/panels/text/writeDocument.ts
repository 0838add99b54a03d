import { dataOf } from '../../stores';

/** A document by its place in the project; that of a stage has a header, which the main process writes. */
export interface Target {
  stageId?: string;
  path: string;
}

export async function hasDocument(projectId: string, { path }: Target): Promise<boolean> {
  return dataOf(await appBridge.file.exists({ projectId, path }), 'No answer').exists;
}

/** In place of what the document held. Throws the reason when it cannot be written. */
export async function writeDocument(
  projectId: string,
  { stageId, path }: Target,
  content: string,
): Promise<void> {
  const failed = 'Failed to save';
  if (stageId) {
    const save = { projectId, stageId, content, mode: 'replace' as const };
    dataOf(await appBridge.pipeline.saveStageDocument(save), failed);
  } else dataOf(await appBridge.file.save({ projectId, path, content }), failed);
}
