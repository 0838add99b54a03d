export { CanvasView } from './CanvasView';
export { TemplateReadonlyCanvas } from './TemplateReadonlyCanvas';
export { CanvasNodeTreePanel } from './tree/CanvasNodeTreePanel';
