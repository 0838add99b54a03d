export * from './assetFiles';
export * from './assetPickerFilters';
export * from './browserControl';
export * from './canvasTree';
export * from './chatActivity';
export * from './chatMessages';
export { CLOSED_ROOMS, type ClosedRoom, isRoomClosed } from './closedRooms';
export { dataOf, messageOf } from './dataOf';
export * from './documentNames';
export * from './documentTimes';
export * from './downloadResult';
export { collectEarlierStageAttachments } from './earlierStageAttachments';
export * from './episodeDocuments';
export { formatChatTimestamp } from './formatChatTimestamp';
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
export * from './projectTypes';
export * from './promptGallery';
export { requestNotificationPermission, showNotification } from './showNotification';
export * from './stageReplies';
export * from './statusLabels';
export * from './times';
export { useAgentStatusStore } from './useAgentStatusStore';
export { useBrowserMcpDisconnected } from './useBrowserMcpDisconnected';
export { useCanvasShareStore } from './useCanvasShareStore';
export { useChatSessionStore } from './useChatSessionStore';
export { isStageHidden, useHiddenStagesStore, visibleStages } from './useHiddenStagesStore';
export * from './useMediaTaskStore';
export { useNodeModelSelection } from './useNodeModelSelection';
export { usePipelineStore } from './usePipelineStore';
export * from './useProjectRunStateStore';
export * from './useProjectStore';
export { useScheduledTaskStore } from './useScheduledTaskStore';
export { THEME_MODES, useSettingsStore } from './useSettingsStore';
export { textKey, useUnsavedTexts } from './useUnsavedTexts';
export { agentSteps, useWorkflowRunStore } from './useWorkflowRunStore';
export { patchVisualSpec, readVisualSpec } from './visualSpec';
export * from './webAddresses';
