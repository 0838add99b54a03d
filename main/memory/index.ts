export { compositionTemplateFolder, copyCompositionTemplate } from './compositionTemplate';
export {
  memoryDatabase,
  memoryDatabasePath,
  openMemoryDatabase,
  startMemoryDatabase,
} from './memoryDatabase';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
