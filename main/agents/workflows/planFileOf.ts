import { resolvePlanArtifactPath, resolveSafePath } from '../../projects';

/** Where a file of the plan lies, in a series that of the episode; throws when it would lie outside of the project. */
export async function planFileOf(
  projectId: string,
  fileName: string,
  episodeId: string | undefined,
): Promise<string> {
  const { relativePath } = await resolvePlanArtifactPath(projectId, fileName, { episodeIdHint: episodeId });
  return resolveSafePath(projectId, relativePath);
}
