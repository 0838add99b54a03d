// Apart from the other rules: only who lays out a canvas needs the graph layout behind it.
export * from './applyCanvasLayout';
export * from './simpleLayouts';
