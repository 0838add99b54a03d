export * from './CanvasDocument';
export type * from './CanvasTemplateSummary';
export * from './canvasGraph';
export * from './mergeCanvasDocument';
export * from './shotVideoChain';
export * from './validateCanvasDocument';
export * from './withTaskResult';
