export * from './aspectRatio';
export * from './formatVisualSpecPrompt';
export * from './imageOptions';
export * from './styleCatalog';
export * from './VisualSpec';
export * from './videoSize';
export * from './visualSpecDefaults';
