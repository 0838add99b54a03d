/*
 * Answers a window's requests to read, save, list and mark stage documents. A request about one
 * stage first goes through folderFor, which turns project, episode and stage into a folder; the
 * functions of stageDocuments then choose the file in it. Listing instead reads the project's root
 * and, if an episode is named, merges in that episode's folder. The channels for running a
 * pipeline get fixed answers.
 */
import { basename, dirname } from 'node:path';
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../../bridge';
import { getDownstreamStageIds, stageDocumentFileName } from '../../../common/pipeline';
import { type PlaceFields, SERIES_ROOT_FILES } from '../../../common/project';
import { answer, registerIpcHandler } from '../../requests';
import { fileOf, findPlace } from '../record/placeFiles';
import { resolveSafePath } from '../record/projectPaths';
import { resolveProjectFilePath } from '../record/projectRecord';
import { listStageDocuments, markStageStale, readStageDocument, saveStageDocument } from './stageDocuments';

/** The documents of the stages, those of an episode for the place that the window names. */
export function registerPipelineHandlers(): void {
  const channels = IPC_CHANNELS.pipeline;
  registerIpcHandler(
    channels.getStageDocument,
    answer('Failed to read stage document', async (ask) =>
      ipcOk(await readStageDocument(await folderFor(ask, ask.stageId), ask.stageId)),
    ),
  );
  registerIpcHandler(
    channels.saveStageDocument,
    answer('Failed to save stage document', async ({ projectId, episodeId, ...save }) => {
      // Project and episode only choose the folder; the rest goes on as the save itself. An
      // episode that does not exist makes folderFor reject, so nothing is written.
      await saveStageDocument(await folderFor({ projectId, episodeId }, save.stageId), save);
      return ipcOk({ stageId: save.stageId });
    }),
  );
  registerIpcHandler(
    channels.listStageDocuments,
    answer('Failed to read stage document', async ({ projectId, episodeId }) => {
      const shared = await listStageDocuments(resolveSafePath(projectId, ''));
      if (!episodeId) return ipcOk(shared);
      const ofEpisode = await listStageDocuments(await resolveProjectFilePath(projectId, '', episodeId));
      // From the root only the files shared by the whole series count here. With ep-001 named,
      // research.md of the root stays, while a script.md lying there gives way to the episode's
      // own.
      return ipcOk([
        ...shared.filter(({ path }) => SERIES_ROOT_FILES.includes(basename(path))),
        ...ofEpisode.filter(({ contentPreview }) => !isHeadingAlone(contentPreview)),
      ]);
    }),
  );
  registerIpcHandler(
    channels.markStageStale,
    answer('Failed to mark stage stale', async ({ stageId, ...place }) => {
      await markStageStale(await folderFor(place, stageId), stageId);
      return ipcOk({ stageId });
    }),
  );
  registerIpcHandler(
    channels.markDownstreamStale,
    answer('Failed to mark downstream stale', async ({ fromStageId, ...place }) => {
      const markedStale = getDownstreamStageIds(fromStageId);
      // The folder is looked up anew for each stage, as some documents lie at the root of a series
      // and others with the episode. Stages without a document are passed over by the marking, yet
      // still stand in the answer.
      for (const stageId of markedStale) await markStageStale(await folderFor(place, stageId), stageId);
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
  // Without the m flag, $ matches only at the very end, so "# ep-002" and an empty text pass, but
  // "# ep-001\n\nAct one" does not.
  return /^(#[^\n]*)?$/.test(text);
}

/** Where the document of a stage lies: in a series most belong to an episode. */
async function folderFor({ projectId, episodeId }: PlaceFields, stageId: string): Promise<string> {
  const place = await findPlace(projectId, episodeId);
  // Only the folder is handed on, since a stage may be read from a file of another name, such as
  // article.md for publish.
  return dirname(fileOf(place, stageDocumentFileName(stageId)).absolutePath);
}
