import { episodeOf, type Place } from '../../../common/project';
import { folderOf } from '../../projects';
import { changeCompositionFile, resolveCompositionFile } from '../workspace/compositionFile';
import { COMPOSITION_FILE } from '../workspace/WorkspaceSnapshot';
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
  place: Place,
  patches: TimelinePatch[],
  /** Hears the text of the page as it was, and as it will be. */
  onChange?: (before: string, after: string) => void,
): Promise<TimelinePatchResult> {
  const episodeId = episodeOf(place);
  let warnings: string[] = [];
  await changeCompositionFile(resolveCompositionFile(folderOf(place)).absolutePath, (html) => {
    const patched = applyTimelinePatches(html, patches);
    warnings = patched.warnings;
    onChange?.(html, patched.html);
    return patched.html;
  });
  return {
    success: true,
    ...(episodeId && { episodeId }),
    compositionPath: COMPOSITION_FILE,
    patchedFile: COMPOSITION_FILE,
    appliedPatches: patches,
    warnings,
    message: `Patched ${patches.length} timeline change(s) in ${COMPOSITION_FILE}`,
  };
}
