import { join } from 'node:path';
import { app, type QuitEvent } from '../platform/desktop';
import { supabaseAuthService } from './account';
import { agentStatusTracker, chatSessionReadWorkerClient } from './chat';
import {
  deleteRenderWorkDirs,
  registerBundledFontProtocol,
  startCompositions,
  workspaceFiles,
} from './compositions';
import {
  forgetAgentWork,
  memoryDatabase,
  memoryDatabasePath,
  seedWorkspaceInstructionFiles,
  startMemoryDatabase,
} from './memory';
import { PersonaService } from './personas';
import {
  AssetServer,
  exportSync,
  fileWatcher,
  getAppDir,
  getProjectsDir,
  initializeVisualSpecGalleryService,
  registerAssetProtocol,
  registerProjectFileProtocol,
} from './projects';
import { registerAllHandlers } from './registerAllHandlers';
import { ignoreServiceOverrides, serviceConfig } from './remote';
import {
  ensureBrowserControlEntry,
  getSettings,
  modelService,
  resolveNewApiCredentials,
  updateSettings,
} from './settings';
import {
  createMainWindow,
  filterMonitoringReport,
  getMainWindow,
  initMonitoring,
  installConsoleMasking,
  installMonitoringConsoleCapture,
  letMainWindowCloseWhen,
  saveWindowBounds,
  setMainLanguage,
  setMonitoringUser,
  showMainWindow,
  summarizeMcpStatus,
  TrayMenu,
} from './shell';
import { registerImageTasks, taskQueueService } from './tasks';
import { updaterService } from './updates';

// The order in which everything comes to life, and goes down again.

const assetServer = new AssetServer(() => [getAppDir(), getProjectsDir()]);
/** What must end with the program, in the order of its start. */
const running: (() => unknown)[] = [];
let tray: TrayMenu | undefined;
let isQuitting = false;

letMainWindowCloseWhen(() => isQuitting || updaterService.isInstallingUpdate());
ignoreServiceOverrides(app.isPackaged);
void initMonitoring({
  enable: app.isPackaged,
  appVersion: app.version,
  beforeReport: filterMonitoringReport,
});
installConsoleMasking();
// Whatever nobody waited for must not end the work of everybody else.
process.on('unhandledRejection', (reason) => console.error('[Main] Unhandled failure:', reason));
app.on('before-quit', handleBeforeQuit);
app.on('files-picked', ({ paths }) => assetServer.allowFiles(paths));

/** Called once, with the browser on its way. No page loads before everything it may ask for is there. */
export async function startMainProcess(): Promise<void> {
  running.push(installMonitoringConsoleCapture(app.isPackaged));
  registerAssetProtocol();
  registerProjectFileProtocol();
  registerBundledFontProtocol();

  running.push(startMemoryDatabase());
  await seedWorkspaceInstructionFiles();
  chatSessionReadWorkerClient.configure(memoryDatabasePath());
  taskQueueService.init(memoryDatabase());
  registerImageTasks();
  running.push(startCompositions(memoryDatabase()));
  initializeVisualSpecGalleryService(memoryDatabase());
  const personas = new PersonaService(memoryDatabase());
  await personas.syncActiveIdFromSettings();

  registerAllHandlers({
    projects: {
      files: workspaceFiles,
      deleteRenderWorkDirs,
      database: memoryDatabase,
      forgetAgentWork: async (projectId) => forgetAgentWork(memoryDatabase(), projectId),
    },
    personas,
    assetServer,
  });
  void restoreAccount();

  tray = new TrayMenu(join(app.folder('resources'), 'assets/tl-icon.png'), {
    mcpStatus: async () => {
      const { mcpServers, resolveMcp } = await getSettings();
      const resolveEnabled = resolveMcp?.enabled ?? false;
      return summarizeMcpStatus({ genericServers: mcpServers, resolveEnabled, runtimeServers: [] });
    },
    backgroundCount: () => agentStatusTracker.getActiveCount() + countActiveTasks(),
    connectorStatus: () => ({ connected: 0, total: 2 }),
  });
  const refreshCount = () => tray?.refreshBackgroundCount();
  running.push(taskQueueService.subscribe(refreshCount), agentStatusTracker.subscribe(refreshCount));
  await assetServer.start().catch((error) => console.error('[Main] Asset server failed to start:', error));
  running.push(() => assetServer.stop());
  setMainLanguage((await getSettings()).language);
  await recordBuiltInToolServers().catch((error) =>
    console.error('[Main] Tool servers not recorded:', error),
  );

  // Every handler and hook is there: work that the last run left behind may go on.
  running.push(await taskQueueService.startDispatching());
  await createMainWindow().catch((error) => {
    if (!isQuitting) throw error;
  });
  // Only now: a program started twice in a row is still on its way to its window.
  app.on('second-instance', () => void showMainWindow());
  app.on('activate', () => void createMainWindow());
}

/** The built-in tool server stands in the settings like any other, so that the user can switch it off. */
async function recordBuiltInToolServers(): Promise<void> {
  const server = { serverUrl: `http://127.0.0.1:${serviceConfig().browserControlPort}/mcp` };
  if (!ensureBrowserControlEntry(await getSettings(), server)) return;
  await updateSettings((settings) => {
    ensureBrowserControlEntry(settings, server);
    return settings;
  });
}

/** The start never waits for the services outside, and never fails with them. */
async function restoreAccount(): Promise<void> {
  const restored = await supabaseAuthService.restoreSession().catch(() => null);
  if (restored?.user) setMonitoringUser(restored.user);
  await Promise.allSettled([resolveNewApiCredentials(), modelService.fetchModels()]);
}

function countActiveTasks(): number {
  return taskQueueService.getQueue().filter(({ status }) => status === 'queued' || status === 'running')
    .length;
}

/** Holds the first quit until the services have stopped, and then quits again. */
function handleBeforeQuit(event: QuitEvent): void {
  if (isQuitting || updaterService.isInstallingUpdate()) {
    isQuitting = true;
    return;
  }
  isQuitting = true;
  event.cancel();
  chatSessionReadWorkerClient.shutdown();
  tray?.freeze();
  stopServices().finally(() => {
    tray?.destroy();
    updaterService.dispose();
    app.quit();
  });
}

async function stopServices(): Promise<void> {
  const stop = async (end: () => unknown) => end();
  await Promise.allSettled([saveWindowBounds(getMainWindow()), fileWatcher.stopAll(), exportSync.stopAll()]);
  // Last in, first out: the database closes when nobody uses it any more.
  for (const end of running.reverse()) {
    await stop(end).catch((error) => console.error('[Main] A service did not stop:', error));
  }
}
