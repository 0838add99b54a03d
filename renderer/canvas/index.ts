export { CanvasView } from './CanvasView';
export { canvasNodeTypes } from './nodeTypes';
export { CanvasNodeTreePanel } from './tree/CanvasNodeTreePanel';
