import type { SeriesFields } from '../../../common/series';
import { changeCompositionFile, resolveCompositionFile } from '../workspace/compositionFile';
import { resolveZeravuraruToolContext } from '../workspace/resolveWorkspace';
import { applyTimelinePatches, type TimelinePatch } from './timelinePatches';

export interface TimelinePatchResult {
  success: true;
  episodeId?: string;
  compositionPath: string;
  patchedFile: string;
  appliedPatches: TimelinePatch[];
  warnings: string[];
  message: string;
}

/** Retimes the composition of a workspace: all patches, or none when one does not fit. */
export async function patchZeravuraruTimeline(
  projectId: string,
  requestedEpisodeId: string | undefined,
  projectsDir: string,
  project: SeriesFields,
  patches: TimelinePatch[],
): Promise<TimelinePatchResult> {
  const context = resolveZeravuraruToolContext(project, projectId, projectsDir, requestedEpisodeId);
  const { workspaceRoot, episodeId, compositionPath } = context;
  let warnings: string[] = [];
  await changeCompositionFile(resolveCompositionFile(workspaceRoot).absolutePath, (html) => {
    const patched = applyTimelinePatches(html, patches);
    warnings = patched.warnings;
    return patched.html;
  });
  return {
    success: true,
    ...(episodeId && { episodeId }),
    compositionPath,
    patchedFile: compositionPath,
    appliedPatches: patches,
    warnings,
    message: `Patched ${patches.length} timeline change(s) in ${compositionPath}`,
  };
}
