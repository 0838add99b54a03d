import type { Database } from '../../platform/database';
import type { DeleteRenderWorkDirs } from './watching/ExportSync';
import type { WorkspaceFiles } from './workspace/WorkspaceFiles';

/** What the project requests need of other subsystems; the start of the program hands it in. */
export interface ProjectServices {
  files: WorkspaceFiles;
  deleteRenderWorkDirs: DeleteRenderWorkDirs;
  /** The shared memory database. */
  database(): Database;
  /** Closes the windows that show films of a project live; some systems delete no folder that is in use. */
  closeStudios(projectId: string): Promise<void>;
  /** Deletes the stored workflow snapshots and the agents' memory of a project. */
  forgetAgentWork(projectId: string): Promise<void>;
}
