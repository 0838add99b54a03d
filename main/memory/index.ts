export { forgetAgentWork } from './forgetAgentWork';
export {
  memoryDatabase,
  memoryDatabasePath,
  openMemoryDatabase,
  startMemoryDatabase,
} from './memoryDatabase';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
