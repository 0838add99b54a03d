import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { findEpisode, isSeriesWorkspace, resolveRoutableEpisodeId } from '../../../common/series';
import { EPISODE_PLAN_FILE_SET } from '../../../common/storyboard';
import { assertSafeProjectId, getProjectDir } from '../record/projectPaths';
import { readProjectById } from '../record/projectRecord';

/** Where a plan file lies. */
export interface PlanArtifactPath {
  absolutePath: string;
  /** Relative to the project folder, with forward slashes. */
  relativePath: string;
  /** Set when the file belongs to an episode. */
  episodeId?: string;
}

/** A series keeps most plan files once per episode: the hinted one if it exists, else the one being worked on. */
export async function resolvePlanArtifactPath(
  projectId: string,
  fileName: string,
  { episodeIdHint }: { episodeIdHint?: string } = {},
): Promise<PlanArtifactPath> {
  assertSafeProjectId(projectId);
  const project = await readProjectById(projectId);
  const ofEpisode = project && isSeriesWorkspace(project) && EPISODE_PLAN_FILE_SET.has(fileName);
  const episodeId = ofEpisode
    ? (findEpisode(project, episodeIdHint)?.id ?? resolveRoutableEpisodeId(project))
    : undefined;
  const relativePath = episodeId ? `episodes/${episodeId}/${fileName}` : fileName;
  const absolutePath = join(getProjectDir(projectId), relativePath);
  return { absolutePath, relativePath, ...(episodeId && { episodeId }) };
}

/** The same with the file's text; none when it cannot be read, for whatever reason. */
export async function readPlanArtifact(
  projectId: string,
  fileName: string,
  options?: { episodeIdHint?: string },
): Promise<PlanArtifactPath & { content?: string }> {
  const path = await resolvePlanArtifactPath(projectId, fileName, options);
  const content = await readFile(path.absolutePath, 'utf8').catch(() => undefined);
  return { ...path, ...(content !== undefined && { content }) };
}
