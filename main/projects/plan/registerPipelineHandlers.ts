import { IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { getDownstreamStageIds, stageDocumentFileName } from '../../../common/pipeline';
import { answer, registerIpcHandler } from '../../requests';
import { getProjectDir, resolveSafePath } from '../record/projectPaths';
import { listStageDocuments, markStageStale, readStageDocument, saveStageDocument } from './stageDocuments';

/** The documents of the project folder; those of an episode go through the file requests. */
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
    answer('Failed to read stage document', async ({ projectId }) =>
      ipcOk(await listStageDocuments(resolveSafePath(projectId, ''))),
    ),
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

/** The project's folder, after a check that the stage's document would lie in it. */
function folderOf(projectId: string, stageId: string): string {
  resolveSafePath(projectId, stageDocumentFileName(stageId));
  return getProjectDir(projectId);
}
