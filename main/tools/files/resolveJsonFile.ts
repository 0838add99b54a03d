/*
 * Turns the path in a tool call into a file on the disk, or into a message that says why there is
 * none. A canvas path is settled by the scope of the run; any other needs a project in the context
 * that can be read, and then goes through the caller's guard. Callers have to check `ok` before
 * they use `file`.
 */
import { messageOf } from '../../../common/errors';
import type { ToolContext } from '../../../platform/agents';
import { isCanvasPath } from '../../canvas';
import { readProjectById } from '../../projects';
import { ProtectedFile } from '../context/guardPath';
import { getContextProjectId, NO_PROJECT } from '../context/projectContext';
import { resolveTrustedCanvasScope, type TrustedCanvasScope } from '../context/trustedCanvasScope';

export type JsonFile =
  { ok: true; file: string; canvas?: TrustedCanvasScope } | { ok: false; message: string };

/**
 * The JSON file that a tool call means. Which canvas "canvas.json" is, only the run decides; `resolve` is the guard
 * for any other path.
 */
export async function resolveJsonFile(
  context: ToolContext,
  relativePath: string,
  resolve: (projectId: string, path: string) => string,
): Promise<JsonFile> {
  if (isCanvasPath(relativePath)) {
    const scope = await resolveTrustedCanvasScope(context);
    return scope.ok ? { ok: true, file: scope.absolutePath, canvas: scope } : scope;
  }
  const projectId = getContextProjectId(context);
  if (!projectId) return { ok: false, message: NO_PROJECT };
  if (!(await readProjectById(projectId))) return { ok: false, message: 'project_not_found' };
  try {
    return { ok: true, file: resolve(projectId, relativePath) };
  } catch (error) {
    // Only a ProtectedFile error keeps its own words; whatever else `resolve` throws becomes this
    // one fixed message.
    return { ok: false, message: error instanceof ProtectedFile ? messageOf(error) : 'invalid_project_id' };
  }
}
