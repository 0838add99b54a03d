import { join } from 'node:path';
import { IPC_CHANNELS } from '../bridge';
import { CONNECTOR_PLATFORMS } from '../common/settings';
import { app, ipc, type QuitEvent, updater } from '../platform/desktop';
import { leaveEndingThreads } from '../platform/workers';
import { supabaseAuthService } from './account';
import { refreshAgentLlmConfig } from './agents';
import { agentStatusTracker, chatSessionReadWorkerClient } from './chat';
import { stopCollectors } from './collectors';
import {
  closeProjectStudios,
  deleteRenderWorkDirs,
  registerBundledFontProtocol,
  registerEffectPreviewProtocol,
  startCompositions,
  workspaceFiles,
} from './compositions';
import { ConnectorService } from './connectors';
import { inspirationSummaryHandler } from './feeds';
import { getAppDir, getProjectsDir } from './folders';
import { registerGenerationTasks } from './generation';
import { seedWorkspaceInstructionFiles } from './instructions';
import { forgetAgentWork, memoryDbReadClient } from './maintenance';
import { memoryDbClient, startMemoryDatabase } from './memory';
import { PersonaService } from './personas';
import {
  AssetServer,
  exportSync,
  fileWatcher,
  finishRemovals,
  initializeVisualSpecGalleryService,
  type ProjectServices,
  registerAssetProtocol,
  registerProjectFileProtocol,
  seeProjects,
} from './projects';
import { registerAllHandlers } from './registerAllHandlers';
import { sendToAllWindows, setMainLanguage } from './requests';
import { prepareSchedule } from './schedule';
import { whenEpisodesAreDropped } from './series';
import { serviceConfig } from './service-config';
import {
  beforeProjectsDirChanges,
  ensureBrowserControlEntry,
  getSettings,
  keepProjectsDirWhile,
  modelService,
  refreshVoiceCatalogContext,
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
  openAddress,
  saveWindowBounds,
  setMonitoringUser,
  showMainWindow,
  summarizeMcpStatus,
  TrayMenu,
} from './shell';
import { registerSfxAudioProtocols, startSounds } from './sounds';
import { startConversation } from './startConversation';
import { taskQueueService } from './tasks';
import {
  createResolveMcpServices,
  forgetAllowedSites,
  mcpServerManager,
  startBrowserControl,
} from './toolServers';
import { updaterService } from './updates';
import { followAccountStorage, learnStorageHost, registerWebMediaProtocol } from './webMedia';

// The order in which everything comes to life, and goes down again.

const assetServer = new AssetServer(() => [getAppDir(), getProjectsDir()]);
/** What must end with the program, in the order of its start. */
const running: (() => unknown)[] = [];
let starting: Promise<void> | undefined;
let appTray: TrayMenu | undefined;
let isStopping = false;

letMainWindowCloseWhen(() => app.isQuitting);
initMonitoring({
  enable: app.isPackaged,
  appVersion: app.version,
  beforeReport: filterMonitoringReport,
}).catch(() => undefined);
installConsoleMasking();
// Whatever nobody waited for, or listened to, must not end the work of everybody else.
for (const event of ['unhandledRejection', 'uncaughtException'] as const) {
  process.on(event, (reason: unknown) => console.error('[Main] Unhandled failure:', reason));
}
app.on('before-quit', handleBeforeQuit);
app.on('files-picked', ({ paths }) => assetServer.allowFiles(paths));
app.on('window-asked', ({ route }) => {
  openAddress(route).catch((error) => console.error('[Main] Window not opened:', error));
});

/** Called once, with the browser on its way. The page loads meanwhile: what it asks waits until everything is there. */
export async function startMainProcess(): Promise<void> {
  if (app.isQuitting) return;
  registerSchemes();
  const answerRequests = ipc.hold();
  const opened = createMainWindow();
  // The user may close the window while services start, and want it again.
  app.on('second-instance', () => void showMainWindow());
  app.on('activate', () => void showMainWindow());
  try {
    // The page has its own time to start. One that cannot load is no reason to wait.
    await Promise.race([app.whenPageSent(), opened.catch(() => undefined)]);
    if (app.isQuitting) return;
    starting = startServices();
    await starting;
  } catch (error) {
    // It would tell of what nobody answers, and take the notice of this failure with it.
    const closed = getMainWindow()?.destroy();
    answerRequests();
    await closed?.catch(() => undefined);
    throw error;
  } finally {
    answerRequests();
  }
  if (app.isQuitting) return;
  // A browser that crashes under its first window gets a second try.
  await opened.catch(showMainWindow);
  if (app.isQuitting) return;
  running.push(startBrowserControl(), stopCollectors);
  // This version works, so the one before it can go.
  updater
    .removeOldVersions()
    .catch((error) => console.error('[Main] The version before this one not removed:', error));
}

/** A window knows the addresses that there are before it. */
function registerSchemes(): void {
  registerAssetProtocol();
  registerProjectFileProtocol();
  registerBundledFontProtocol();
  registerEffectPreviewProtocol();
  registerSfxAudioProtocols();
  registerWebMediaProtocol();
}

async function startServices(): Promise<void> {
  running.push(installMonitoringConsoleCapture());
  running.push(followAccountStorage());

  // Before anything can fail or be found damaged: the window is there, and its user hears of it at once.
  setMainLanguage((await getSettings()).language);
  running.push(startMemoryDatabase());
  await seedWorkspaceInstructionFiles().catch((error) =>
    console.error('[Main] Instruction files not written:', error),
  );
  running.push(startCompositions(memoryDbClient));
  startSounds(memoryDbClient);
  initializeVisualSpecGalleryService(memoryDbClient);
  const personaService = new PersonaService(memoryDbClient);
  await personaService
    .syncActiveIdFromSettings(async () => (await getSettings()).activePersonaId)
    .catch((error) => console.error('[Main] Active persona not restored:', error));

  const { chats, writeText, workflowRuns, ends } = await startConversation();
  running.push(...ends);
  registerGenerationTasks({ writeText });
  const startSchedule = prepareSchedule(memoryDbClient, [inspirationSummaryHandler]);

  const resolveMcp = createResolveMcpServices();
  running.push(() => resolveMcp.manager.shutdown());
  const connectors = new ConnectorService({ database: memoryDbClient, chats, workflowRuns });
  const projects: ProjectServices = {
    files: workspaceFiles,
    deleteRenderWorkDirs,
    database: () => memoryDbClient,
    closeStudios: closeProjectStudios,
    async forgetAgentWork(projectId) {
      await workflowRuns.endProject(projectId);
      await chats.directChats.endProject(projectId);
      await chats.runs.endProject(projectId);
      await taskQueueService.endProject(projectId);
      await forgetAgentWork(memoryDbClient, projectId);
      await forgetAllowedSites(projectId);
    },
  };
  registerAllHandlers({
    chats,
    workflowRuns,
    projects,
    personaService,
    assetServer,
    resolveMcp,
    connectors,
  });
  whenEpisodesAreDropped((projectId, episodeIds) => {
    // All at once, while nothing of a later episode can be among them. The director goes on: the user decided this with him.
    for (const work of [taskQueueService, workflowRuns, chats.directChats]) {
      work
        .endProject(projectId, episodeIds)
        .catch((error) => console.error('[Main] Work for a dropped episode not ended:', error));
    }
  });
  void restoreAccount();

  const countWork = () => agentStatusTracker.getActiveCount() + taskQueueService.countUnfinished();
  keepProjectsDirWhile(() => countWork() > 0);
  beforeProjectsDirChanges(() => seeProjects(memoryDbClient));
  appTray = new TrayMenu(join(app.folder('resources'), 'assets/tl-icon.png'), {
    mcpStatus: async () => {
      const { mcpServers, resolveMcp } = await getSettings();
      const resolveEnabled = resolveMcp?.enabled ?? false;
      const runtimeServers = mcpServerManager
        .getAllServers()
        .map(({ config: { name }, status }) => ({ name, status }));
      return summarizeMcpStatus({ genericServers: mcpServers, resolveEnabled, runtimeServers });
    },
    backgroundCount: countWork,
    connectorStatus: () => ({
      connected: connectors.countConnected(),
      total: CONNECTOR_PLATFORMS.length,
    }),
  });
  const refreshCount = () => appTray?.refreshBackgroundCount();
  running.push(taskQueueService.subscribe(refreshCount), agentStatusTracker.subscribe(refreshCount));
  running.push(
    mcpServerManager.onChange(() => {
      void appTray?.refreshTrayMenu();
      sendToAllWindows(IPC_CHANNELS.mcp.onStatusChange, {});
    }),
  );
  running.push(connectors.onStatusChanged(() => void appTray?.refreshTrayMenu()));
  await assetServer
    .start()
    .catch(() => assetServer.start(0)) // any port will do
    .catch((error) => console.error('[Main] Asset server failed to start:', error));
  running.push(() => assetServer.stop());
  await recordBuiltInToolServers().catch((error) =>
    console.error('[Main] Tool servers not recorded:', error),
  );

  // It may take a while, and nobody waits for it.
  resolveMcp.manager
    .maybeAutoStart()
    .catch((error) => console.warn('[Main] Resolve MCP auto-start skipped:', error));

  // Every handler and hook is there: work that the last run left behind may go on.
  running.push(await taskQueueService.init(memoryDbClient));
  void finishRemovals(projects);
  running.push(startSchedule());
  // What people wrote meanwhile comes at once, and may order work.
  try {
    running.push(connectors.start());
  } catch (error) {
    console.error('[Main] Chat programs not connected:', error);
  }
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

/** The start never waits for the services outside, and never fails with them. Every run of an agent reads its gateway anew. */
async function restoreAccount(): Promise<void> {
  const voices = refreshVoiceCatalogContext().catch(() => undefined);
  const restored = await supabaseAuthService.restoreSession().catch(() => null);
  if (restored?.user) setMonitoringUser(restored.user);
  void learnStorageHost();
  await Promise.allSettled([voices, resolveNewApiCredentials(), modelService.fetchModels()]);
  await refreshAgentLlmConfig();
}

/** Holds the first quit until the services have stopped, and then quits again. */
function handleBeforeQuit(event: QuitEvent): void {
  if (isStopping) return;
  isStopping = true;
  event.cancel();
  chatSessionReadWorkerClient.shutdown();
  memoryDbReadClient.shutdown();
  appTray?.freeze();
  const orders = taskQueueService.countOrders();
  if (orders > 0) sendToAllWindows(IPC_CHANNELS.app.onWaitingToQuit, { orders });
  stopServices().finally(async () => {
    appTray?.destroy();
    updaterService.dispose();
    await leaveEndingThreads();
    app.quit();
  });
}

async function stopServices(): Promise<void> {
  // What is still starting cannot be stopped yet.
  await starting?.catch(() => undefined);
  const stop = async (end: () => unknown) => end();
  await Promise.allSettled([saveWindowBounds(getMainWindow()), fileWatcher.stopAll(), exportSync.stopAll()]);
  // Last in, first out: the database closes when nobody uses it any more.
  for (const end of running.reverse()) {
    await stop(end).catch((error) => console.error('[Main] A service did not stop:', error));
  }
}
