/*
 * Connects the IPC channels for series work to the functions that carry it out: cast, anchors,
 * reference voices, episodes, plan progress and the continuity review. The handlers take a request
 * apart, await the matching function and shape its result into a reply. They hold no state of
 * their own, and all are wrapped by `answer` with the same fallback text.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { type WorkspaceFiles, withShortTexts } from '../projects';
import { answer, registerIpcHandler } from '../requests';
import { generateCharacterAnchor, generateLocationAnchor } from './anchors';
import { listSeriesCharacters, listSeriesLocations, saveSeriesCharacter, saveSeriesLocation } from './cast';
import { addSeriesEpisode, renameSeriesEpisode } from './episodes';
import { getEpisodesPlanProgress } from './planProgress';
import { clearCharacterReferenceAudio, importCharacterReferenceAudio } from './referenceVoice';
import { requireShortDramaProject } from './requireSeriesProject';
import { runContinuityReview } from './runContinuityReview';

const FALLBACK = 'Unknown error';

/**
 * The parameter type comes from `addSeriesEpisode`, but the result of `renameSeriesEpisode` passes
 * through here too, so both must resolve to a project together with an episode.
 */
const changedEpisode = ({ project, episode }: Awaited<ReturnType<typeof addSeriesEpisode>>) =>
  ipcOk({ project: withShortTexts(project), episode });

export function registerSeriesHandlers({ files }: { files: WorkspaceFiles }): void {
  const { series } = IPC_CHANNELS;
  registerIpcHandler(
    series.listCharacters,
    answer(FALLBACK, async ({ projectId }) => ipcOk({ characters: await listSeriesCharacters(projectId) })),
  );
  registerIpcHandler(
    series.listLocations,
    answer(FALLBACK, async ({ projectId }) => ipcOk({ locations: await listSeriesLocations(projectId) })),
  );
  // `projectId` travels as its own argument and the rest pattern gathers whatever else was sent,
  // so a new field of the request reaches `saveSeriesCharacter` without a change here.
  registerIpcHandler(
    series.saveCharacter,
    answer(FALLBACK, async ({ projectId, ...request }) =>
      ipcOk(await saveSeriesCharacter(projectId, request)),
    ),
  );
  registerIpcHandler(
    series.saveLocation,
    answer(FALLBACK, async ({ projectId, ...request }) =>
      ipcOk(await saveSeriesLocation(projectId, request)),
    ),
  );
  // The reply carries only a task id. `as const` keeps `success` at the literal type `true`;
  // otherwise it would widen to boolean.
  registerIpcHandler(
    series.generateCharacterAnchor,
    answer(FALLBACK, async (request) => ({
      success: true as const,
      taskId: await generateCharacterAnchor(request),
    })),
  );
  registerIpcHandler(
    series.generateLocationAnchor,
    answer(FALLBACK, async (request) => ({
      success: true as const,
      taskId: await generateLocationAnchor(request),
    })),
  );
  registerIpcHandler(
    series.importCharacterReferenceAudio,
    answer(FALLBACK, async ({ projectId, characterId, ...recording }) =>
      ipcOk(await importCharacterReferenceAudio(projectId, characterId, recording)),
    ),
  );
  registerIpcHandler(
    series.clearCharacterReferenceAudio,
    answer(FALLBACK, async ({ projectId, characterId }) =>
      ipcOk(await clearCharacterReferenceAudio(projectId, characterId)),
    ),
  );
  registerIpcHandler(
    series.getEpisodeProgress,
    answer(FALLBACK, async ({ projectId }) => ipcOk({ episodes: await getEpisodesPlanProgress(projectId) })),
  );
  // The only handler that needs `files`, which is why the registration takes it.
  registerIpcHandler(
    series.addEpisode,
    answer(FALLBACK, async ({ projectId, title, logline }) =>
      changedEpisode(await addSeriesEpisode(projectId, title, logline, files)),
    ),
  );
  registerIpcHandler(
    series.renameEpisode,
    answer(FALLBACK, async ({ projectId, episodeId, title }) =>
      changedEpisode(await renameSeriesEpisode(projectId, episodeId, title)),
    ),
  );
  // The project is loaded and checked first. One of another type ends in 'notShortDramaProject'
  // before the review starts, so no report is written for it.
  registerIpcHandler(
    series.runContinuityReview,
    answer(FALLBACK, async ({ projectId }) =>
      ipcOk(await runContinuityReview(await requireShortDramaProject(projectId))),
    ),
  );
}
