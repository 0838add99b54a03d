export * from './assetFiles';
export * from './assetPickerFilters';
export * from './browserControl';
export * from './canvasTree';
export * from './chatActivity';
export * from './chatMessages';
export { CLOSED_ROOMS, type ClosedRoom, isRoomClosed } from './closedRooms';
export { dataOf } from './dataOf';
export * from './documentNames';
export * from './documentTimes';
export * from './downloadResult';
export { collectEarlierStageAttachments } from './earlierStageAttachments';
export * from './episodeDocuments';
export { findNewestVersion } from './findNewestVersion';
export * from './folders';
export { formatChatTimestamp } from './formatChatTimestamp';
export { latestOnly } from './latestOnly';
export * from './lintFindings';
export * from './mentions';
export * from './modelChoice';
export { MODEL_SETTING_LABEL_KEYS, notifyRemovedInvalidModels } from './modelSettings';
export * from './numberFields';
export { openExternal } from './openExternal';
export { openToolWindowByKey } from './openToolWindow';
export * from './pipelineAttachments';
export * from './pipelineStatus';
export { invalidateProjectDocuments, listProjectDocuments } from './projectDocuments';
export {
  getProjectCanvasRoute,
  isEpisodeCanvasPath,
  PROJECT_ROUTE_PATTERNS,
  projectRoutes,
  SIDEBAR_VIEW_ROUTES,
} from './projectRoutes';
export type { OpenedFile, RightPanelMode, StageContext } from './projectStoreFacts';
export * from './projectTypes';
export * from './promptGallery';
export { requestNotificationPermission, showNotification } from './showNotification';
export * from './stageReplies';
export * from './statusLabels';
export { readStoredIds, storeIds } from './storedIds';
export * from './times';
export { useAgentStatusStore } from './useAgentStatusStore';
export { useBrowserMcpDisconnected } from './useBrowserMcpDisconnected';
export { useCanvasShareStore } from './useCanvasShareStore';
export { useChatSessionStore } from './useChatSessionStore';
export { isStageHidden, useHiddenStagesStore, visibleStages } from './useHiddenStagesStore';
export { type Loaded, useLoaded } from './useLoaded';
export * from './useMediaTaskStore';
export { useNodeModelSelection } from './useNodeModelSelection';
export { usePipelineStore } from './usePipelineStore';
export * from './useProjectRunStateStore';
export { useProjectStore } from './useProjectStore';
export { useScheduledTaskStore } from './useScheduledTaskStore';
export { THEME_MODES, useSettingsStore } from './useSettingsStore';
export { textKey, useUnsavedTexts } from './useUnsavedTexts';
export { agentSteps, useWorkflowRunStore } from './useWorkflowRunStore';
export { patchVisualSpec, readVisualSpec } from './visualSpec';
export * from './webAddresses';
