export { memoryDbReadClient } from './inspector/MemoryDbReadClient';
export { runMemoryDbRead } from './inspector/runMemoryDbRead';
export { registerMemoryHandlers } from './registerMemoryHandlers';
export {
  deleteProjectMemory,
  deleteProjectWorkflowSnapshots,
  forgetAgentWork,
} from './storage/deleteProjectData';
export { scanOrphanData } from './storage/orphanData';
export { computeStorageBreakdown } from './storage/storageBreakdown';
