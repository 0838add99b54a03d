/*
 * Packs a render order into plain task arguments, reads them back with checks, and runs them as a
 * background task. The workspace snapshot taken with the order decides where the film is read and
 * written, and the ids beside it must agree with it. Both handler methods read the stored
 * arguments anew, so nothing reaches renderComposition unchecked by readRenderTaskArgs.
 */
import type { FontSpec } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import { textOf } from '../../../common/json';
import { assertCanonicalCompositionMigrated } from '../../projects';
import { type RunTaskHandler, TaskRejected } from '../../tasks';
import {
  describeIssues,
  isWorkspaceSnapshot,
  validateWorkspaceSnapshot,
  type WorkspaceSnapshot,
} from '../workspace/WorkspaceSnapshot';
import { renderComposition } from './renderComposition';

export interface ZeravuraruRenderTaskArgs {
  projectId: string;
  episodeId?: string;
  fps?: number;
  quality?: string;
  format?: string;
  /** Who asked: "pipeline-ui" or "tool". */
  source?: string;
  /** Its name in task lists. */
  label?: string;
  fonts?: FontSpec[];
  workspaceSnapshot: WorkspaceSnapshot;
}

/**
 * Leaves out what the snapshot settles, so that a caller cannot name another project or episode
 * than the snapshot does.
 */
type Choices = Omit<ZeravuraruRenderTaskArgs, 'projectId' | 'episodeId' | 'workspaceSnapshot'>;

/**
 * The code of each rejection by readRenderTaskArgs; a failed migration check has its own.
 */
const LEGACY_TASK = 'legacy_zeravuraru_render_task_rejected';

/** The arguments of a render task for a workspace as it is now. */
export function buildZeravuraruRenderTaskArgs(
  workspaceSnapshot: WorkspaceSnapshot,
  { fps = 30, quality = 'standard', format = 'mp4', label = 'ZeravUraru 合成', ...rest }: Choices = {},
): ZeravuraruRenderTaskArgs & Record<string, unknown> {
  // Taken from the snapshot, because reading the task back rejects ids that differ from it.
  const { projectId, episodeId } = workspaceSnapshot;
  return { projectId, episodeId, fps, quality, format, label, ...rest, workspaceSnapshot };
}

/** Reads stored arguments; throws `TaskRejected` for those that cannot be rendered. */
export function readRenderTaskArgs(args: Record<string, unknown>): ZeravuraruRenderTaskArgs {
  const { projectId, workspaceSnapshot: snapshot } = args;
  const reject = (message: string) => new TaskRejected(message, LEGACY_TASK);
  if (!textOf(projectId)) throw reject('zeravuraru-render task missing projectId');
  // The shape comes first: the validation and the id comparisons below rely on having a snapshot.
  if (!isWorkspaceSnapshot(snapshot)) {
    throw reject('zeravuraru-render task missing frozen workspaceSnapshot; re-enqueue after migration');
  }
  const issues = validateWorkspaceSnapshot(snapshot);
  if (issues.length > 0) throw reject(describeIssues(issues));
  if (snapshot.projectId !== projectId) {
    throw reject('workspaceSnapshot.projectId does not match task projectId');
  }
  // A task without an episode takes the snapshot's. One that names "ep-001" beside a snapshot of
  // "ep-002" is rejected.
  const episodeId = textOf(args.episodeId) ?? snapshot.episodeId;
  if (snapshot.episodeId !== episodeId) {
    throw reject('workspaceSnapshot.episodeId does not match task episodeId');
  }
  // A choice of the wrong type is dropped and does not fail the task: an fps of "25" becomes
  // undefined, and renderComposition then uses 30.
  return {
    projectId: snapshot.projectId,
    episodeId,
    fps: typeof args.fps === 'number' ? args.fps : undefined,
    quality: textOf(args.quality),
    format: textOf(args.format),
    source: textOf(args.source),
    label: textOf(args.label),
    fonts: Array.isArray(args.fonts) ? args.fonts : undefined,
    workspaceSnapshot: snapshot,
  };
}

/** Renders a film in the background. */
export const zeravuraruRenderHandler: RunTaskHandler = {
  type: 'zeravuraru-render',

  async admitAfterRestart(stored) {
    // Stays outside the try, so that a rejection here keeps its own code and is not reported as a
    // failed migration.
    const args = readRenderTaskArgs(stored);
    try {
      await assertCanonicalCompositionMigrated(args.projectId, args.episodeId);
    } catch (error) {
      throw new TaskRejected(messageOf(error), 'canonical_composition_migration_failed');
    }
    return { ...args };
  },

  // The folder offered by the queue is not used, since the film goes to the snapshot's exportPath.
  async run(stored, _destDir, { signal, updateProgress }) {
    const { workspaceSnapshot, fps, quality, format, fonts } = readRenderTaskArgs(stored);
    const { output, duration, size } = await renderComposition(workspaceSnapshot, {
      fps,
      quality,
      format,
      fonts,
      signal,
      // Shares from 0 to 1 become whole percents: 0.4 while rendering is told as 40.
      onProgress: ({ progress }) => updateProgress(Math.round(progress * 100)),
    });
    const { episodeId } = workspaceSnapshot;
    return { result: { outputPath: output, duration, size, episodeId }, paths: [output] };
  },
};
