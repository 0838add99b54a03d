import { type AskOf, IPC_CHANNELS, ipcOk } from '../../bridge';
import { messageOf } from '../../common/errors';
import { resolveProjectAspectRatio } from '../../common/visualSpec';
import type { Requester } from '../../platform/desktop';
import { pathIsDirectory } from '../../platform/files';
import { getProjectsDir } from '../folders';
import { assertCanonicalCompositionMigrated, getProjectDir, readProjectById } from '../projects';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../requests';
import { reportMonitoringError } from '../shell';
import { ZeravuraruLintService } from './lint/ZeravuraruLintService';
import { assertRenderPlaces } from './render/assertRenderPlaces';
import { enqueueZeravuraruRender } from './render/enqueueZeravuraruRender';
import { ZeravuraruRenderService } from './render/ZeravuraruRenderService';
import { buildZeravuraruStudioSessionKey, ZeravuraruStudioService } from './studio/ZeravuraruStudioService';
import { resolveZeravuraruIpcWorkspace } from './workspace/resolveWorkspace';
import { buildWorkspaceSnapshot, type WorkspaceSnapshot } from './workspace/WorkspaceSnapshot';

type Wish = AskOf<'zeravuraru:render'>;

/** The latest render that a window waits for. */
let directRender: ZeravuraruRenderService | undefined;

export function registerZeravuraruHandlers(): void {
  const { zeravuraru } = IPC_CHANNELS;
  registerIpcHandlerWithSender(
    zeravuraru.render,
    answer('Failed to render Zeravuraru composition', reported('render', render)),
  );
  registerIpcHandler(zeravuraru.cancel, () => {
    cancelDirectRender();
    return ipcOk({ cancelled: true });
  });
  registerIpcHandler(
    zeravuraru.lint,
    answer(
      'ZeravUraru lint failed',
      reported('lint', async (wish: Wish) => {
        const { projectDir } = await openWorkspace(wish);
        return ipcOk(await new ZeravuraruLintService().lint(projectDir));
      }),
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
        const { project, projectDir, episodeId } = await openWorkspace(wish);
        const key = buildZeravuraruStudioSessionKey(wish.projectId, episodeId);
        const aspectRatio = resolveProjectAspectRatio(project);
        const { port } = await ZeravuraruStudioService.open(projectDir, key, aspectRatio);
        return ipcOk({ port });
      }),
    ),
  );
  registerIpcHandler(
    zeravuraru.studio.close,
    answer('Failed to close Zeravuraru Studio', async (wish: Wish) => {
      const found = await findWorkspace(wish).catch(() => undefined);
      const { episodeId } = found ?? wish;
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
  directRender = service;
  try {
    const snapshot = await freezeWorkspace(wish);
    await assertRenderPlaces(snapshot);
    const { fps, quality, format } = wish;
    const { workspaceRoot: projectDir, exportPath: outputPath } = snapshot;
    return ipcOk(await service.render({ projectDir, outputPath, fps, quality, format }));
  } finally {
    if (directRender === service) directRender = undefined;
  }
}

async function enqueueRender(wish: Wish) {
  return ipcOk({ taskId: await enqueueZeravuraruRender(await freezeWorkspace(wish), wish, 'pipeline-ui') });
}

/** Settles where a render takes place. A preview of it is closed: both would work on the same files. */
async function freezeWorkspace(wish: Wish): Promise<WorkspaceSnapshot> {
  const { projectId } = wish;
  const { episodeId, project } = await openWorkspace(wish);
  await ZeravuraruStudioService.close(buildZeravuraruStudioSessionKey(projectId, episodeId));
  const { seriesMode, episodes } = project;
  return buildWorkspaceSnapshot(projectId, getProjectsDir(), seriesMode, episodes, episodeId);
}

/** The workspace, with its composition migrated to the present form. */
async function openWorkspace(wish: Wish) {
  const found = await findWorkspace(wish);
  await assertCanonicalCompositionMigrated(wish.projectId, found.episodeId);
  return found;
}

async function findWorkspace({ projectId, episodeId }: Wish) {
  const project = await readProjectById(projectId);
  if (!project || !(await pathIsDirectory(getProjectDir(projectId)))) {
    throw new Error(`Project not found: ${projectId}`);
  }
  // The folder's name counts, whatever the record in it calls itself.
  const named = { ...project, id: projectId };
  const place = resolveZeravuraruIpcWorkspace({ project: named, projectsDir: getProjectsDir(), episodeId });
  return { project, ...place };
}

/** Reports a failure to the monitoring before the window hears of it. */
function reported<Rest extends unknown[], Answer>(
  action: string,
  work: (wish: Wish, ...rest: Rest) => Promise<Answer>,
): typeof work {
  return async (wish, ...rest) => {
    try {
      return await work(wish, ...rest);
    } catch (error) {
      const { platform, arch } = process;
      const facts = { source: 'zeravuraru', platform, arch, action, projectId: wish.projectId };
      if ((error as Error).name !== 'AbortError') {
        console.error('[zeravuraru]', action, messageOf(error));
        reportMonitoringError(error, facts);
      }
      throw error;
    }
  };
}
