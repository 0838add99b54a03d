import { type AskOf, IPC_CHANNELS, ipcOk } from '../../bridge';
import { resolveProjectAspectRatio } from '../../common/visual-spec';
import type { Requester } from '../../platform/desktop';
import { pathIsDirectory } from '../../platform/files';
import {
  assertCanonicalCompositionMigrated,
  getProjectDir,
  getProjectsDir,
  readProjectById,
} from '../projects';
import { answer, registerIpcHandler, registerIpcHandlerWithSender, reportMonitoringError } from '../shell';
import { taskQueueService } from '../tasks';
import { lintComposition } from './lint/lintComposition';
import { renderComposition } from './render/renderComposition';
import { buildZeravuraruRenderTaskArgs } from './render/renderTask';
import { buildZeravuraruStudioSessionKey, closeStudio, openStudio } from './studio/studioSessions';
import { resolveZeravuraruIpcWorkspace } from './workspace/resolveWorkspace';
import { buildWorkspaceSnapshot, type WorkspaceSnapshot } from './workspace/WorkspaceSnapshot';

type Wish = AskOf<'zeravuraru:render'>;

/** The latest render that a window waits for. */
let directRender: AbortController | undefined;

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
        return ipcOk(await lintComposition(projectDir));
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
        return ipcOk(await openStudio(projectDir, key, { aspectRatio: resolveProjectAspectRatio(project) }));
      }),
    ),
  );
  registerIpcHandler(
    zeravuraru.studio.close,
    answer('Failed to close Zeravuraru Studio', async (wish: Wish) => {
      const found = await findWorkspace(wish).catch(() => undefined);
      const { episodeId } = found ?? wish;
      await closeStudio(buildZeravuraruStudioSessionKey(wish.projectId, episodeId));
      return ipcOk({ closed: true as const });
    }),
  );
}

export function cancelDirectRender(): void {
  directRender?.abort(new DOMException('The render was cancelled', 'AbortError'));
}

async function render(wish: Wish, window: Requester) {
  const control = new AbortController();
  directRender = control;
  try {
    const snapshot = await freezeWorkspace(wish);
    const { fps, quality, format } = wish;
    const onProgress = (progress: object) => window.send(IPC_CHANNELS.zeravuraru.onProgress, progress);
    const { signal } = control;
    return ipcOk(await renderComposition(snapshot, { fps, quality, format, signal, onProgress }));
  } finally {
    if (directRender === control) directRender = undefined;
  }
}

async function enqueueRender(wish: Wish) {
  const snapshot = await freezeWorkspace(wish);
  const { fps, quality, format } = wish;
  const args = buildZeravuraruRenderTaskArgs(snapshot, { fps, quality, format, source: 'pipeline-ui' });
  return ipcOk({ taskId: taskQueueService.enqueue('zeravuraru-render', args) });
}

/** Settles where a render takes place. A preview of it is closed: both would work on the same files. */
async function freezeWorkspace(wish: Wish): Promise<WorkspaceSnapshot> {
  const { projectId } = wish;
  const { episodeId, project } = await openWorkspace(wish);
  await closeStudio(buildZeravuraruStudioSessionKey(projectId, episodeId));
  return buildWorkspaceSnapshot({ ...project, projectId, projectsDir: getProjectsDir(), episodeId });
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
  const place = resolveZeravuraruIpcWorkspace({
    projectId,
    project,
    projectsDir: getProjectsDir(),
    episodeId,
  });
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
      if ((error as Error).name !== 'AbortError') reportMonitoringError(error, facts);
      throw error;
    }
  };
}
