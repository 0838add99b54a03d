export * from './aspectRatio';
export * from './projectContextPrompt';
export * from './styleCatalog';
export * from './VisualSpec';
export * from './videoSize';
export * from './visualSpecDefaults';
