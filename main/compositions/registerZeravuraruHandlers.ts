/*
 * Answers what windows ask about the composition of a project or episode: rendering, linting, the
 * state of the film and the studio. Rendering, linting and opening the studio first find the
 * workspace and have its composition migrated; both ways to render then close the studio and take
 * a snapshot. Work wrapped in `reported` passes its errors on, so that the `answer` around it can
 * still reply. The only state kept here is the latest direct render, for cancelling.
 */
import { type AskOf, IPC_CHANNELS, ipcOk } from '../../bridge';
import { messageOf } from '../../common/errors';
import { episodeOf, placeOf } from '../../common/project';
import { resolveProjectAspectRatio } from '../../common/visualSpec';
import type { Requester } from '../../platform/desktop';
import { pathIsDirectory } from '../../platform/files';
import {
  assertCanonicalCompositionMigrated,
  findPlace,
  folderOf,
  getProjectDir,
  readProjectById,
} from '../projects';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../requests';
import { reportMonitoringError } from '../shell';
import { readFilmState } from './film/readFilmState';
import { ZeravuraruLintService } from './lint/ZeravuraruLintService';
import { assertRenderPlaces } from './render/assertRenderPlaces';
import { enqueueZeravuraruRender } from './render/enqueueZeravuraruRender';
import { ZeravuraruRenderService } from './render/ZeravuraruRenderService';
import { buildZeravuraruStudioSessionKey, ZeravuraruStudioService } from './studio/ZeravuraruStudioService';
import { buildWorkspaceSnapshot, type WorkspaceSnapshot } from './workspace/WorkspaceSnapshot';

/**
 * The request for a render also types the other handlers here, which read just the project and the
 * episode from it.
 */
type Wish = AskOf<'zeravuraru:render'>;

/** The latest render that a window waits for. */
let directRender: ZeravuraruRenderService | undefined;

export function registerZeravuraruHandlers(): void {
  const { zeravuraru } = IPC_CHANNELS;
  registerIpcHandlerWithSender(
    zeravuraru.render,
    answer('Failed to render Zeravuraru composition', reported('render', render)),
  );
  // Reaches a direct render only, not one that was enqueued. The answer is the same when nothing
  // is running.
  registerIpcHandler(zeravuraru.cancel, () => {
    cancelDirectRender();
    return ipcOk({ cancelled: true });
  });
  registerIpcHandler(
    zeravuraru.lint,
    answer(
      'ZeravUraru lint failed',
      reported('lint', async (wish: Wish) => {
        const { place } = await openWorkspace(wish);
        return ipcOk(await new ZeravuraruLintService().lint(folderOf(place)));
      }),
    ),
  );
  // Merely reads, so it goes without the migration in openWorkspace, and its failures are not
  // reported to the monitoring here.
  registerIpcHandler(
    zeravuraru.filmState,
    answer('Failed to read how far the film is', async ({ projectId, episodeId }: Wish) =>
      ipcOk(await readFilmState(await findPlace(projectId, episodeId))),
    ),
  );
  registerIpcHandler(
    zeravuraru.enqueueRender,
    answer('Failed to enqueue ZeravUraru render', reported('enqueueRender', enqueueRender)),
  );
  registerIpcHandler(
    zeravuraru.studio.open,
    answer(
      'Failed to open Zeravuraru Studio',
      reported('studio.open', async (wish: Wish) => {
        const { project, place } = await openWorkspace(wish);
        // The key is made from the episode of the place that was found, not from the one in the
        // request. Closing has to build it in the same way, or it would miss this session.
        const key = buildZeravuraruStudioSessionKey(wish.projectId, episodeOf(place));
        const aspectRatio = resolveProjectAspectRatio(project);
        const { port } = await ZeravuraruStudioService.open(folderOf(place), key, aspectRatio);
        return ipcOk({ port });
      }),
    ),
  );
  registerIpcHandler(
    zeravuraru.studio.close,
    answer('Failed to close Zeravuraru Studio', async (wish: Wish) => {
      // A studio can be closed even when its project is gone or unreadable; the episode in the
      // request then has to do for the key.
      const found = await findWorkspace(wish).catch(() => undefined);
      const episodeId = found ? episodeOf(found.place) : wish.episodeId;
      await ZeravuraruStudioService.close(buildZeravuraruStudioSessionKey(wish.projectId, episodeId));
      return ipcOk({ closed: true as const });
    }),
  );
}

export function cancelDirectRender(): void {
  directRender?.cancel();
}

async function render(wish: Wish, window: Requester) {
  const service = new ZeravuraruRenderService((progress) =>
    window.send(IPC_CHANNELS.zeravuraru.onProgress, progress),
  );
  // Set before the first await, so that a cancel reaches this service even while the workspace is
  // still being prepared.
  directRender = service;
  try {
    const snapshot = await freezeWorkspace(wish);
    await assertRenderPlaces(snapshot);
    const { fps, quality, format } = wish;
    const { workspaceRoot: projectDir, exportPath: outputPath } = snapshot;
    return ipcOk(await service.render({ projectDir, outputPath, fps, quality, format }));
  } finally {
    // A second render may have taken the place meanwhile. If A ends after B has begun, clearing it
    // regardless would leave B without a way to be cancelled.
    if (directRender === service) directRender = undefined;
  }
}

async function enqueueRender(wish: Wish) {
  // The snapshot is taken now, before the task is enqueued, not when its turn comes.
  return ipcOk({ taskId: await enqueueZeravuraruRender(await freezeWorkspace(wish), wish, 'pipeline-ui') });
}

/** Settles where a render takes place. A preview of it is closed: both would work on the same files. */
async function freezeWorkspace(wish: Wish): Promise<WorkspaceSnapshot> {
  const { place } = await openWorkspace(wish);
  // Awaited before the snapshot is built, so that the closing is over by then.
  await ZeravuraruStudioService.close(buildZeravuraruStudioSessionKey(wish.projectId, episodeOf(place)));
  return buildWorkspaceSnapshot(place);
}

/** The workspace, with its composition migrated to the present form. */
async function openWorkspace(wish: Wish) {
  const found = await findWorkspace(wish);
  await assertCanonicalCompositionMigrated(wish.projectId, episodeOf(found.place));
  return found;
}

async function findWorkspace({ projectId, episodeId }: Wish) {
  const project = await readProjectById(projectId);
  // Both are needed: a record that can be read and a folder that exists.
  if (!project || !(await pathIsDirectory(getProjectDir(projectId)))) {
    throw new Error(`Project not found: ${projectId}`);
  }
  // The folder's name counts, whatever the record in it calls itself.
  return { project, place: placeOf({ ...project, id: projectId }, episodeId) };
}

/** Reports a failure to the monitoring before the window hears of it. */
function reported<Rest extends unknown[], Answer>(
  action: string,
  work: (wish: Wish, ...rest: Rest) => Promise<Answer>,
): typeof work {
  // Takes and returns the same kind of function, so it fits between `answer` and the work without
  // either knowing of it.
  return async (wish, ...rest) => {
    try {
      return await work(wish, ...rest);
    } catch (error) {
      const { platform, arch } = process;
      const facts = { source: 'zeravuraru', platform, arch, action, projectId: wish.projectId };
      // An AbortError means that the work was stopped, not that it broke: it is neither logged nor
      // reported, but still thrown on so that the window gets its answer.
      if ((error as Error).name !== 'AbortError') {
        console.error('[zeravuraru]', action, messageOf(error));
        reportMonitoringError(error, facts);
      }
      throw error;
    }
  };
}
