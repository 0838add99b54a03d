export * from './buildProjectContextPrompt';
export * from './modeInstructions';
