/*
 * Builds the arguments of a render task and checks them again when they come back as untyped data.
 * Both ways run the snapshot through validateWorkspaceSnapshot, but the builder throws on issues
 * while the reader returns them in a result with ok false. The project and episode ids stand both
 * beside the snapshot and inside it, and the reader insists that the two agree.
 */
import type { FontSpec } from '../../../common/compositions';
import { textOf } from '../../../common/json';
import {
  describeIssues,
  isWorkspaceSnapshot,
  validateWorkspaceSnapshot,
  type WorkspaceSnapshot,
  type WorkspaceSnapshotIssue,
} from '../workspace/WorkspaceSnapshot';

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

export const LEGACY_ZERAVURARU_RENDER_TASK_REJECTED = 'legacy_zeravuraru_render_task_rejected';

/** The arguments of a render task. Throws for a snapshot with issues. */
export function buildZeravuraruRenderTaskArgs(
  workspaceSnapshot: WorkspaceSnapshot,
  fps?: number,
  quality?: string,
  format?: string,
  source?: string,
  label?: string,
  fonts?: FontSpec[],
): ZeravuraruRenderTaskArgs {
  const issues = validateWorkspaceSnapshot(workspaceSnapshot);
  if (issues.length > 0) throw new Error(describeIssues(issues));
  // The ids come from the snapshot and not from parameters, so the two copies cannot differ here.
  const { projectId, episodeId } = workspaceSnapshot;
  return { projectId, episodeId, fps, quality, format, source, label, fonts, workspaceSnapshot };
}

export type RenderTaskValidation =
  | { ok: true; args: ZeravuraruRenderTaskArgs }
  | { ok: false; error: string; code?: string; issues?: WorkspaceSnapshotIssue[] };

/** Reads stored arguments. */
export function validateZeravuraruRenderTaskArgs(args: Record<string, unknown>): RenderTaskValidation {
  const { projectId, workspaceSnapshot: snapshot } = args;
  const fail = (error: string) => ({ ok: false as const, error });
  if (!textOf(projectId)) return fail('zeravuraru-render task missing projectId');
  // The shape is checked before the contents. This is the one failure that carries a code, so a
  // caller can recognise it without comparing messages.
  if (!isWorkspaceSnapshot(snapshot)) {
    const error = 'zeravuraru-render task missing frozen workspaceSnapshot; re-enqueue after migration';
    return { ...fail(error), code: LEGACY_ZERAVURARU_RENDER_TASK_REJECTED };
  }
  const issues = validateWorkspaceSnapshot(snapshot);
  if (issues.length > 0) return { ...fail(describeIssues(issues)), issues };
  if (snapshot.projectId !== projectId) {
    return fail('workspaceSnapshot.projectId does not match task projectId');
  }
  // A task without an episodeId takes the snapshot's, so absent beside "ep-001" passes, while
  // "ep-002" beside "ep-001" fails below.
  const episodeId = textOf(args.episodeId) ?? snapshot.episodeId;
  if (snapshot.episodeId !== episodeId) {
    return fail('workspaceSnapshot.episodeId does not match task episodeId');
  }
  // Optional values of the wrong type become undefined and do not fail the task: an fps stored as
  // the string "30" is dropped.
  return {
    ok: true,
    args: {
      projectId: snapshot.projectId,
      episodeId,
      fps: typeof args.fps === 'number' ? args.fps : undefined,
      quality: textOf(args.quality),
      format: textOf(args.format),
      source: textOf(args.source),
      label: textOf(args.label),
      fonts: Array.isArray(args.fonts) ? args.fonts : undefined,
      workspaceSnapshot: snapshot,
    },
  };
}
