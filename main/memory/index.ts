export {
  agentMemory,
  MEMORY_STORE_ID,
  memoryDatabase,
  memoryDatabasePath,
  openMemoryDatabase,
  startMemoryDatabase,
} from './memoryDatabase';
export {
  buildMemoryOptions,
  resolveObserverModelId,
  setObserverModelEndpoint,
  setObserverModelId,
  toCustomModelId,
} from './memoryOptions';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
