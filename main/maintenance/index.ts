export { memoryDbReadClient } from './inspector/memoryDbReadClient';
export { runMemoryDbRead } from './inspector/runMemoryDbRead';
export { registerMemoryHandlers } from './registerMemoryHandlers';
export { forgetAgentWork } from './storage/deleteProjectData';
export { scanOrphanData } from './storage/orphanData';
export { computeStorageBreakdown } from './storage/storageBreakdown';
