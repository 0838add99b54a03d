import { basename } from 'node:path';
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { getDownstreamStageIds, stageDocumentFileName } from '../../../common/pipeline';
import { EPISODE_PLAN_FILE_SET } from '../../../common/storyboard';
import { answer, registerIpcHandler } from '../../requests';
import { getProjectDir, resolveSafePath } from '../record/projectPaths';
import { resolveProjectFilePath } from '../record/projectRecord';
import { listStageDocuments, markStageStale, readStageDocument, saveStageDocument } from './stageDocuments';

/** The documents of the project folder; those of an episode are read and written through the file requests. */
export function registerPipelineHandlers(): void {
  const channels = IPC_CHANNELS.pipeline;
  registerIpcHandler(
    channels.getStageDocument,
    answer('Failed to read stage document', async ({ projectId, stageId }) =>
      ipcOk(await readStageDocument(folderOf(projectId, stageId), stageId)),
    ),
  );
  registerIpcHandler(
    channels.saveStageDocument,
    answer('Failed to save stage document', async ({ projectId, ...save }) => {
      await saveStageDocument(folderOf(projectId, save.stageId), save);
      return ipcOk({ stageId: save.stageId });
    }),
  );
  registerIpcHandler(
    channels.listStageDocuments,
    answer('Failed to read stage document', async ({ projectId, episodeId }) => {
      const shared = await listStageDocuments(resolveSafePath(projectId, ''));
      if (!episodeId) return ipcOk(shared);
      const ofEpisode = await listStageDocuments(await resolveProjectFilePath(projectId, '', episodeId));
      return ipcOk([
        ...shared.filter(({ path }) => !EPISODE_PLAN_FILE_SET.has(basename(path))),
        ...ofEpisode.filter(({ contentPreview }) => !isHeadingAlone(contentPreview)),
      ]);
    }),
  );
  registerIpcHandler(
    channels.markStageStale,
    answer('Failed to mark stage stale', async ({ projectId, stageId }) => {
      await markStageStale(folderOf(projectId, stageId), stageId);
      return ipcOk({ stageId });
    }),
  );
  registerIpcHandler(
    channels.markDownstreamStale,
    answer('Failed to mark downstream stale', async ({ projectId, fromStageId }) => {
      const markedStale = getDownstreamStageIds(fromStageId);
      for (const stageId of markedStale) await markStageStale(folderOf(projectId, stageId), stageId);
      return ipcOk({ markedStale });
    }),
  );

  for (const name of ['start', 'pause', 'resume', 'cancel', 'runStep'] as const) {
    registerIpcHandler(channels[name], () => ipcFail('Pipeline removed - use workflows'));
  }
  registerIpcHandler(channels.getStatus, () =>
    ipcOk({ currentStep: '', totalSteps: 0, status: 'idle', progress: 0, steps: [] }),
  );
}

/** Each episode begins with such documents, and nobody has worked at them yet. */
function isHeadingAlone(text: string): boolean {
  return /^(#[^\n]*)?$/.test(text);
}

/** The project's folder, after a check that the stage's document would lie in it. */
function folderOf(projectId: string, stageId: string): string {
  resolveSafePath(projectId, stageDocumentFileName(stageId));
  return getProjectDir(projectId);
}
