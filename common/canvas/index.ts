export * from './CanvasDocument';
export * from './canvasGraph';
export * from './mergeCanvasDocument';
export * from './shotVideoChain';
export * from './validateCanvasDocument';
