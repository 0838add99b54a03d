import { AiVideoPropertiesPanel } from './film/AiVideoPropertiesPanel';
import { NodeGroupPropertiesPanel } from './group/NodeGroupPropertiesPanel';
import type { NodeDocks, NodePanels } from './panelTypes';
import { AiImagePropertiesPanel } from './picture/AiImagePropertiesPanel';

/** The panel of each kind of node. A kind that is not here has none yet. */
export const NODE_PANELS: NodePanels = {
  nodeGroup: NodeGroupPropertiesPanel,
  aiImage: AiImagePropertiesPanel,
  aiVideo: AiVideoPropertiesPanel,
};

/** Kinds that are worked on in a wide place under the canvas as well; the first one counts. */
export const NODE_DOCKS: NodeDocks = {};
