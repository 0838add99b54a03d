import { wholeSeries } from '../../../common/project';
import { findEpisode, hasEpisodes, isSeriesWorkspace } from '../../../common/series';
import { readRegularText } from '../../../platform/files';
import { fileOf, findPlace, type PlaceFile } from '../record/placeFiles';
import { readProjectById } from '../record/projectRecord';

/**
 * Where a plan file lies that is to be read: in a series that of the hinted episode if it exists, else of the one at
 * work. Who writes asks for the place itself, which refuses an episode that is gone.
 */
export async function resolvePlanArtifactPath(
  projectId: string,
  fileName: string,
  { episodeIdHint }: { episodeIdHint?: string } = {},
): Promise<PlaceFile> {
  const project = (await readProjectById(projectId)) ?? {};
  const hasNone = isSeriesWorkspace(project) && !hasEpisodes(project);
  const episodeId = findEpisode(project, episodeIdHint)?.id;
  return fileOf(hasNone ? wholeSeries(projectId) : await findPlace(projectId, episodeId), fileName);
}

export type PlanFile = PlaceFile & { content?: string };

/** The same with the file's text; none when it cannot be read, for whatever reason. */
export async function readPlanArtifact(
  projectId: string,
  fileName: string,
  options?: { episodeIdHint?: string },
): Promise<PlanFile> {
  const path = await resolvePlanArtifactPath(projectId, fileName, options);
  const content = await readRegularText(path.absolutePath).catch(() => undefined);
  return { ...path, ...(content !== undefined && { content }) };
}
