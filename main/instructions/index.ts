export * from './buildProjectContextPrompt';
export * from './describeEpisode';
export { buildLanguageRule } from './languageRule';
export * from './modeInstructions';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
