export * from './buildProjectContextPrompt';
export * from './modeInstructions';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
