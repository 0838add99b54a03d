export { initChatSchema } from './initChatSchema';
export {
  MEMORY_STORE_ID,
  memory,
  memoryDatabasePath,
  memoryDbClient,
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
