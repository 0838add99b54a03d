export * from './buildProjectContextPrompt';
export { buildLanguageRule } from './languageRule';
export * from './modeInstructions';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
