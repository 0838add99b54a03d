export * from './assets/assetFiles';
export * from './assets/assetLibrary';
export * from './assets/assetPickerFilters';
export * from './assets/downloadResult';
export { useVideoVudeziToolStore } from './breakdown/useVideoVudeziToolStore';
export { isVudeziRunning, useVudeziRunStore } from './breakdown/useVudeziRunStore';
export * from './browserControl';
export { addStockMedia } from './canvas/addStockMedia';
export type {
  CanvasFacts,
  CanvasStore,
  SfxRecommendation,
} from './canvas/canvasFacts';
export { exportNodeAssets } from './canvas/exportNodeAssets';
export { measureMedia, probeAudioUrlDuration } from './canvas/measureMedia';
export { readCast } from './canvas/orderHelpers';
export { rememberCanvas } from './canvas/rememberCanvas';
export { saveOpenCanvas } from './canvas/saveOpenCanvas';
export {
  probeSourceVideo,
  type SourceVideo,
  splitFileAtSceneCuts,
  splitSourceAtSceneCuts,
} from './canvas/sourceVideo';
export { findCanvasNode, useCanvasNode, useCanvasStore } from './canvas/useCanvasStore';
export * from './canvasTree';
export * from './chat/attachmentBlock';
export * from './chat/chatActivity';
export * from './chat/chatMessages';
export type { GateKind } from './chat/chatSessionFacts';
export { collapseWorkflowRunMessages } from './chat/collapseWorkflowRuns';
export { lossWith } from './chat/deleteMessage';
export { formatChatTimestamp } from './chat/formatChatTimestamp';
export * from './chat/mentions';
export { sayInChat } from './chat/sayInChat';
export { loadSkillCatalog } from './chat/skillCatalog';
export * from './chat/stageReplies';
export { isFailedReply, type RevertScope } from './chat/turns';
export { useAgentStatus, useAgentStatusStore, useAgentsHere } from './chat/useAgentStatusStore';
export { useChatSessionStore } from './chat/useChatSessionStore';
export * from './chat/useProjectRunStateStore';
export { dataOf } from './dataOf';
export * from './documents/documentNames';
export * from './documents/documentTimes';
export * from './documents/episodeDocuments';
export { invalidateMarkdownDocumentCache, listProjectDocuments } from './documents/projectDocuments';
export {
  isEpisodeUnsaved,
  textKey,
  unsavedWithoutFile,
  useUnsavedTexts,
} from './documents/useUnsavedTexts';
export { useEffectPackStore } from './editingLibrary/useEffectPackStore';
export { useFontCatalogStore } from './editingLibrary/useFontCatalogStore';
export { findNewestVersion } from './findNewestVersion';
export * from './folders';
export { keptFieldsStorage } from './keptFieldsStorage';
export { latestOnly } from './latestOnly';
export { SPANS_PAGE_SIZE } from './memory/spans';
export { useMemoryStore } from './memory/useMemoryStore';
export * from './numberFields';
export { openExternal } from './openExternal';
export { openToolWindowByKey } from './openToolWindow';
export { collectEarlierStageAttachments } from './pipeline/earlierStageAttachments';
export * from './pipeline/pipelineAttachments';
export * from './pipeline/pipelineStatus';
export { stageDisplayInfo } from './pipeline/stageDisplayInfo';
export { resumeAssetGeneration, startAssetGeneration } from './pipeline/startAssetGeneration';
export * from './pipeline/statusLabels';
export { readMediaFacts, useFilmState } from './pipeline/useFilmState';
export {
  chatStageList,
  isStageHidden,
  useHiddenStagesStore,
  visibleStages,
} from './pipeline/useHiddenStagesStore';
export { usePipelineStore } from './pipeline/usePipelineStore';
export { usePlanFilesBehind } from './pipeline/usePlanFilesBehind';
export { useRunsOf } from './pipeline/useRunsOf';
export { agentSteps, useWorkflowRunStore } from './pipeline/useWorkflowRunStore';
export { fitPanels, RAIL_WIDTH } from './projects/fitPanels';
export { isOnScreen, placeOnScreen, useEpisodeTitle, usePlace } from './projects/place';
export {
  getProjectCanvasRoute,
  isEpisodeCanvasPath,
  isFilmOpen,
  openCanvas,
  openFilm,
  PROJECT_ROUTE_PATTERNS,
  projectRoutes,
  SIDEBAR_VIEW_ROUTES,
} from './projects/projectRoutes';
export type { OpenedFile, RightPanelMode, StageContext } from './projects/projectStoreFacts';
export * from './projects/projectTypes';
export { useProjectStore } from './projects/useProjectStore';
export { patchVisualSpec, readVisualSpec, selectAspectRatio } from './projects/visualSpec';
export * from './promptGallery';
export { explainRefusal } from './series/explainRefusal';
export { openEpisode } from './series/openEpisode';
export { promptOfPortrait } from './series/portrait';
export type { AnchorKind, SeriesFacts } from './series/SeriesFacts';
export { useCast } from './series/useCast';
export { useEpisodeOfFile } from './series/useEpisodeOfFile';
export { type EpisodeProgressTone, useEpisodeProgress } from './series/useEpisodeProgress';
export {
  castToSee,
  isMissing,
  type LightOfPlace,
  lightsOf,
  useSeries,
  useSeriesStore,
} from './series/useSeriesStore';
export * from './settings/modelChoice';
export { MODEL_SETTING_LABEL_KEYS, notifyRemovedInvalidModels } from './settings/modelSettings';
export { saveAgentConfig } from './settings/saveAgentConfig';
export { useNodeModelSelection } from './settings/useNodeModelSelection';
export {
  onSettingsSavedElsewhere,
  THEME_MODES,
  useSettingsStore,
} from './settings/useSettingsStore';
export { requestNotificationPermission, showNotification } from './showNotification';
export { useSkillMarketStore } from './skills/useSkillMarketStore';
export * from './sounds/sfxLibrary';
export * from './stock/stockMedia';
export * from './stock/stockSearch';
export { readStoredIds, storeIds, storeText } from './storedTexts';
export { notifyTaskStatus } from './tasks/notifyTaskStatus';
export * from './tasks/useMediaTaskStore';
export { useScheduledTaskStore } from './tasks/useScheduledTaskStore';
export { useTaskRuns } from './tasks/useTaskRuns';
export { TEMPLATE_MEDIA_LAST_MS, useMarketTemplates, useTemplateStrip } from './templateLists';
export * from './times';
export { BROWSER_MCP_SYNC_EVENT, useBrowserMcpDisconnected } from './useBrowserMcpDisconnected';
export { useCanvasShareStore } from './useCanvasShareStore';
export { type Loaded, useLoaded } from './useLoaded';
export { usePromptGallery } from './usePromptGallery';
export { type PromptList, useFeaturedPrompts, usePromptList } from './usePromptList';
export * from './webAddresses';
