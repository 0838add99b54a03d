export * from './CanvasDocument';
export * from './canvasGraph';
export type * from './CanvasTemplateSummary';
export * from './mergeCanvasDocument';
export * from './shotVideoChain';
export * from './validateCanvasDocument';
