export * from './buildProjectContextPrompt';
