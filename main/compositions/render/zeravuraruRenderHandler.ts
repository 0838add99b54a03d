/*
 * Runs stored render orders as background tasks and takes them up again after a restart. Both ways
 * begin with readArgs, which turns a failed validation into a TaskRejected. A run then checks the
 * places and hands the work to a render service of its own, so no progress or stop signal is
 * shared between tasks.
 */
import { messageOf } from '../../../common/errors';
import { assertCanonicalCompositionMigrated } from '../../projects';
import { type RunTaskHandler, TaskRejected } from '../../tasks';
import { assertRenderPlaces } from './assertRenderPlaces';
import { ZeravuraruRenderService } from './ZeravuraruRenderService';
import {
  LEGACY_ZERAVURARU_RENDER_TASK_REJECTED,
  validateZeravuraruRenderTaskArgs,
  type ZeravuraruRenderTaskArgs,
} from './zeravuraruRenderTaskArgs';

/** Renders a film in the background. */
export const zeravuraruRenderHandler: RunTaskHandler = {
  type: 'zeravuraru-render',

  async admitAfterRestart(stored) {
    const args = readArgs(stored);
    try {
      // An error here, whatever its kind, rejects the task under the migration code and keeps its
      // message.
      await assertCanonicalCompositionMigrated(args.projectId, args.episodeId);
    } catch (error) {
      throw new TaskRejected(messageOf(error), 'canonical_composition_migration_failed');
    }
    return { ...args };
  },

  async run(stored, _destDir, { signal, updateProgress }) {
    signal.throwIfAborted();
    const { workspaceSnapshot, fps, quality, format, fonts } = readArgs(stored);
    const { workspaceRoot, exportPath, episodeId } = workspaceSnapshot;
    // Must come before the service, whose render writes fonts and ids into the workspace without
    // checking for links itself.
    await assertRenderPlaces(workspaceSnapshot);
    // With frame 45 of 180 the service tells 0.5, which becomes 50.
    const service = new ZeravuraruRenderService(({ progress }) => updateProgress(Math.round(progress * 100)));
    const { output, duration, size } = await service.render({
      projectDir: workspaceRoot,
      outputPath: exportPath,
      fps,
      quality,
      format,
      fonts,
      signal,
    });
    return { result: { outputPath: output, duration, size, episodeId }, paths: [output] };
  },
};

function readArgs(stored: Record<string, unknown>): ZeravuraruRenderTaskArgs {
  const read = validateZeravuraruRenderTaskArgs(stored);
  if (read.ok) return read.args;
  // Validation gives a code to some failures only; the rest get the general one.
  throw new TaskRejected(read.error, read.code ?? LEGACY_ZERAVURARU_RENDER_TASK_REJECTED);
}
