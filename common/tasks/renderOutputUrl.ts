import { toProjectFileUrl, toProjectRelativePath } from '../assets';
import { toSlashes } from '../paths';

/**
 * Where windows find a rendered film: at the path it was written to when that lies in the project, else at the
 * export path, else under the name that the format gives it.
 */
export function buildRenderOutputUrl(
  projectId: string,
  outputPath = '',
  format = 'mp4',
  exportPath = '',
): string | undefined {
  if (!projectId) return undefined;
  const output = outputPath.trim();
  if (/^(projectfile|asset):\/\//.test(output)) return output;
  const inProject = toProjectRelativePath(projectId, output);
  if (output && inProject !== toSlashes(output)) return toProjectFileUrl(projectId, inProject);
  if (exportPath.trim()) return toProjectFileUrl(projectId, exportPath);
  return toProjectFileUrl(
    projectId,
    format === 'png-sequence' ? 'exports/final-sequence' : `exports/final.${format}`,
  );
}
