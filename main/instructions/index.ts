export * from './buildProjectContextPrompt';
export { describeEpisode } from './describeEpisode';
export { buildLanguageRule } from './languageRule';
export * from './modeInstructions';
export { seedWorkspaceInstructionFiles } from './seedInstructionFiles';
