export { initChatSchema } from './initChatSchema';
export { keepLogShort } from './keepLogShort';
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
