/*
 * Ties the features of the main process to the requests of windows by calling their register
 * functions once, family by family. Services with a state of their own are made by the caller and
 * passed through, while many families need nothing from outside. Where one family has to act on
 * another, the link is made here with a callback: changed settings reach the task queue and the
 * observer model, and the memory handlers can end workflow runs and chat questions.
 */
import { registerOssHandlers, registerSupabaseHandlers } from './account';
import {
  refreshAgentLlmConfig,
  refreshObserverModel,
  registerCapabilityHandlers,
  registerWorkflowHandlers,
  type WorkflowRuns,
} from './agents';
import { registerAsrHandlers, registerKeyframeHandlers, registerVudeziHandlers } from './analysis';
import { registerCanvasExportHandlers, registerCanvasHandlers } from './canvas';
import {
  registerAnnouncementHandlers,
  registerCanvasShareHandlers,
  registerHomeBannerHandlers,
  registerMiniClassroomHandlers,
  registerPromptHandlers,
} from './catalogs';
import { type ChatServices, registerAgentStatusHandlers, registerChatHandlers } from './chat';
import {
  registerBiliDownloadHandlers,
  registerChannelsDownloadHandlers,
  registerDouyinDownloadHandlers,
  registerKsDownloadHandlers,
  registerXhsDownloadHandlers,
} from './collectors';
import {
  registerCatalogHandlers,
  registerDependencyHandlers,
  registerZeravuraruHandlers,
} from './compositions';
import { type ConnectorService, registerConnectorHandlers } from './connectors';
import { registerInspirationHandlers } from './feeds';
import { registerGenerationHandlers } from './generation';
import { registerMemoryHandlers } from './maintenance';
import { type PersonaService, registerPersonaHandlers } from './personas';
import {
  type AssetServer,
  type ProjectServices,
  registerAssetHandlers,
  registerFileHandlers,
  registerPipelineHandlers,
  registerProjectHandlers,
  registerVisualSpecGalleryHandlers,
  registerVisualSpecHandlers,
} from './projects';
import { registerScheduledTaskHandlers } from './schedule';
import { registerSeriesHandlers } from './series';
import {
  registerModelHandlers,
  registerSettingsHandlers,
  registerValidationHandlers,
  registerVoiceHandlers,
} from './settings';
import {
  openKeyframeExtractorWindow,
  registerFilePickerHandlers,
  registerNavigationHandlers,
  registerNotificationHandlers,
  registerRumHandlers,
  registerToolWindowHandlers,
} from './shell';
import { registerSkillMarketplaceHandlers } from './skills';
import { registerSfxHandlers } from './sounds';
import { registerGiphyHandlers, registerPexelsHandlers } from './stock';
import { registerMediaTaskHandlers, taskQueueService } from './tasks';
import { type ResolveMcpServices, registerMcpHandlers, registerResolveMcpHandlers } from './toolServers';
import { registerUpdaterHandlers, registerVersionCheckHandler } from './updates';
import { registerWebMediaHandlers } from './webMedia';

/**
 * Made and owned by the caller. Registering should only pass these on or wrap them in callbacks,
 * never call into them: the test of this function hands in empty objects for several of them,
 * which works as long as nothing is used before a request comes.
 */
interface HandlerServices {
  chats: ChatServices;
  workflowRuns: WorkflowRuns;
  projects: ProjectServices;
  personaService: PersonaService;
  assetServer: AssetServer;
  resolveMcp: ResolveMcpServices;
  connectors: ConnectorService;
}

/** Everything that windows may ask, family by family. */
export function registerAllHandlers({
  chats,
  workflowRuns,
  projects,
  personaService,
  assetServer,
  resolveMcp,
  connectors,
}: HandlerServices): void {
  registerProjectHandlers(projects);
  // The rests end first, then the observer model is refreshed. The result of the refresh is
  // returned, so that its outcome or failure reaches the settings handlers instead of getting
  // lost.
  registerSettingsHandlers(() => {
    // They may name another gateway now.
    taskQueueService.endRests();
    return refreshObserverModel();
  });
  // Asks the server for its address at each call instead of keeping the one it has during
  // registration.
  registerFileHandlers({ getAssetServerUrl: () => assetServer.getBaseUrl() });
  registerAssetHandlers();
  registerWebMediaHandlers();
  registerUpdaterHandlers();
  registerZeravuraruHandlers();
  registerCatalogHandlers();
  registerValidationHandlers();
  registerVisualSpecHandlers();
  registerSupabaseHandlers();
  registerVoiceHandlers();
  // Hands over the function itself; nothing is refreshed at this point.
  registerModelHandlers(refreshAgentLlmConfig);
  registerMiniClassroomHandlers();
  registerAnnouncementHandlers();
  registerHomeBannerHandlers();
  registerMemoryHandlers({
    // Workflow runs are ended, and waited for, before the open questions of the chats are given
    // up. If ending them fails, the questions stay untouched and the error goes to whoever called.
    async giveUpStoredRuns() {
      await workflowRuns.endAll();
      await chats.runs.giveUpQuestions();
    },
  });
  registerPersonaHandlers(personaService);
  registerDependencyHandlers();
  registerPexelsHandlers();
  registerGiphyHandlers();
  registerAgentStatusHandlers();
  registerChatHandlers(chats);
  registerWorkflowHandlers(workflowRuns);
  registerCapabilityHandlers();
  registerSkillMarketplaceHandlers();
  registerMcpHandlers();
  registerResolveMcpHandlers(resolveMcp);
  registerConnectorHandlers(connectors);
  registerPipelineHandlers();
  registerPromptHandlers();
  registerInspirationHandlers();
  registerScheduledTaskHandlers();
  registerOssHandlers();
  registerVersionCheckHandler();

  registerGenerationHandlers();
  registerSfxHandlers();
  // Gets the same services as the project handlers, so both families write workspaces through the
  // same files object.
  registerSeriesHandlers(projects);
  registerMediaTaskHandlers();
  registerVisualSpecGalleryHandlers();
  registerRumHandlers();
  registerNotificationHandlers();
  registerCanvasHandlers();
  registerCanvasExportHandlers();
  registerCanvasShareHandlers();
  registerNavigationHandlers();
  registerToolWindowHandlers();
  registerFilePickerHandlers();
  // The arrow function keeps the method bound to its server; passed bare, toUrl would lose its
  // 'this'.
  registerKeyframeHandlers({ toUrl: (path) => assetServer.toUrl(path) });
  registerAsrHandlers();
  // These handlers need two things of the asset server: URLs for paths, and a way to allow files.
  // The window they open is the keyframe extractor's, handed in under another name.
  registerVudeziHandlers({
    toUrl: (path) => assetServer.toUrl(path),
    allowFiles: (paths) => assetServer.allowFiles(paths),
    openVudeziToolWindow: openKeyframeExtractorWindow,
  });
  registerXhsDownloadHandlers();
  registerDouyinDownloadHandlers();
  registerChannelsDownloadHandlers();
  registerKsDownloadHandlers();
  registerBiliDownloadHandlers();
}
