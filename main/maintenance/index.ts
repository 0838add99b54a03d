export { memoryDbReadClient } from './inspector/MemoryDbReadClient';
export { runMemoryDbRead } from './inspector/runMemoryDbRead';
export { deleteSpansForCleanup } from './inspector/spans/cleanupSpans';
export { registerMemoryHandlers } from './registerMemoryHandlers';
export { clearWholeMemory } from './storage/clearAllTables';
export { forgetAgentWork } from './storage/deleteProjectData';
export { clearGoneProject, purgeOrphanData, scanOrphanData } from './storage/orphanData';
export { computeStorageBreakdown } from './storage/storageBreakdown';
export { deleteWorkflowSnapshots } from './storage/workflowSnapshots';
