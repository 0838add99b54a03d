/*
 * Connects the project channels of the bridge to the functions that do the work. Each handler
 * awaits its function and wraps the result with `ipcOk`, inside `answer`, which is given a text
 * for the failure. Records that are read, opened or updated pass through `withShortTexts` on their
 * way out, so a window may hold a shorter title than the file does.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { ensureProjectDirs } from '../folders';
import { answer, registerIpcHandler } from '../requests';
import { deleteProject, updateProject } from './changeProject';
import { createProject } from './createProject';
import { readCompositionMigrationReport } from './migration';
import { openProject } from './openProject';
import type { ProjectServices } from './ProjectServices';
import { readNormalizedProject } from './record/projectRecord';
import { withShortTexts } from './record/withShortTexts';
import { seeProjects } from './seenProjects';

export function registerProjectHandlers(services: ProjectServices): void {
  const channels = IPC_CHANNELS.project;
  registerIpcHandler(
    channels.create,
    answer('projectCreateFailed', async (request) => {
      // Comes first, so creation starts only once this has succeeded.
      await ensureProjectDirs();
      return ipcOk(await createProject(request, services.files));
    }),
  );
  // `services.database()` is called anew for each request, not once at registration.
  registerIpcHandler(
    channels.list,
    answer('Failed to list projects', async () => ipcOk(await seeProjects(services.database()))),
  );
  registerIpcHandler(
    channels.read,
    answer('Failed to read project', async ({ projectId }) =>
      ipcOk(withShortTexts(await readNormalizedProject(projectId))),
    ),
  );
  registerIpcHandler(
    channels.open,
    answer('Failed to open project', async ({ projectId }) =>
      ipcOk(withShortTexts(await openProject(projectId, services))),
    ),
  );
  registerIpcHandler(
    channels.update,
    answer('Failed to update project', async (request) =>
      ipcOk(withShortTexts(await updateProject(request))),
    ),
  );
  registerIpcHandler(
    channels.delete,
    answer('Failed to delete project', async (request) => ipcOk(await deleteProject(request, services))),
  );
  // With a `scopeKey` the answer is that scope's part of the report, else the whole report; a
  // missing report or an unknown scope gives null, not undefined.
  registerIpcHandler(
    channels.getMigrationStatus,
    answer('Failed to read migration status', async ({ projectId, scopeKey }) => {
      const report = await readCompositionMigrationReport(projectId);
      return ipcOk((scopeKey ? report?.scopes[scopeKey] : report) ?? null);
    }),
  );
}
