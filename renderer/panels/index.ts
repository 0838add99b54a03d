// The table of panels and docks, a row a kind, is nodePanels.ts.
export { closeNodePanel } from './frame/closeNodePanel';
export { PanelFrame, PanelTitle } from './frame/PanelFrame';
export { NodePropertiesPanel } from './NodePropertiesPanel';
export { isHeardKind, NODE_KINDS, NodeSign } from './nodeKinds';
export { NODE_DOCKS } from './nodePanels';
export type { NodeDockProps, NodePanelProps } from './panelTypes';
export { MediaTagSearchModal } from './stock/MediaTagSearchModal';
export { StockMediaGrid, useStockSearch } from './stock/StockMediaGrid';
export { addShot, deleteShot } from './storyboard/storyboardEdits';
export { useCanvasOutline } from './useCanvasOutline';
