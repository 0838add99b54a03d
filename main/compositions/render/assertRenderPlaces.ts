import { lstat, realpath } from 'node:fs/promises';
import { makeFolder } from '../../../platform/files';
import { resolveInWorkspace } from '../../projects';
import { COMPOSITION_FILE, type WorkspaceSnapshot } from '../workspace/WorkspaceSnapshot';
import { assertInsideWorkspace } from '../workspace/workspacePaths';

/** To be called before a render: links must not lead its reading or writing out of the workspace. */
export async function assertRenderPlaces(snapshot: WorkspaceSnapshot): Promise<void> {
  const { workspaceRoot, compositionPath, exportsDir, exportPath } = snapshot;
  // Says so in words for the user, who may have linked a folder himself.
  for (const place of [compositionPath, exportsDir]) resolveInWorkspace(workspaceRoot, place);
  const composition = await realpath(compositionPath).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
    throw new Error(`There is no ${COMPOSITION_FILE} in ${workspaceRoot}`);
  });
  const workspace = await realpath(workspaceRoot);
  await makeFolder(exportsDir);
  for (const place of [composition, await realpath(exportsDir)]) assertInsideWorkspace(workspace, place);
  const earlier = await lstat(exportPath).catch(() => undefined);
  if (earlier?.isSymbolicLink()) throw new Error(`Refusing to render through symlink output: ${exportPath}`);
}
