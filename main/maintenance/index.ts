export { memoryDbReadClient } from './inspector/MemoryDbReadClient';
export { runMemoryDbRead } from './inspector/runMemoryDbRead';
export { deleteSpansForCleanup } from './inspector/spans/cleanupSpans';
export { registerMemoryHandlers } from './registerMemoryHandlers';
export { clearWholeMemory } from './storage/clearAllTables';
export { clearProject, forgetAgentWork } from './storage/deleteProjectData';
export { purgeOrphanData, scanOrphanData } from './storage/orphanData';
export { computeStorageBreakdown } from './storage/storageBreakdown';
export { deleteWorkflowSnapshots } from './storage/workflowSnapshots';
