import { expandGroupOfNode, mapNodes } from '../../../common/canvas';
import { withoutKeys } from '../../../common/generation';
import type { SelectionVerbs, StoreAccess } from './canvasFacts';
import type { Edit } from './editVerbs';

/** What the user looks at. Only a group that opens for it is an edit. */
export function createSelectionVerbs({ get, set }: StoreAccess, edit: Edit): SelectionVerbs {
  return {
    selectNode: (selectedNodeId) => set({ selectedNodeId }),
    selectShot: (selectedShotId) => set({ selectedShotId }),
    markNodes(nodeIds) {
      const marked = new Set(nodeIds);
      const nodes = mapNodes(get().nodes, (node) => {
        const selected = marked.has(node.id);
        return selected === Boolean(node.selected) ? node : { ...node, selected };
      });
      set({ nodes });
    },
    focusNode(nodeId) {
      edit(({ nodes, edges }) => ({ nodes: expandGroupOfNode(nodes, nodeId).nodes, edges }));
      get().markNodes([nodeId]);
      set({ canvasFocusNodeId: nodeId, canvasFocusSeq: get().canvasFocusSeq + 1 });
    },
    setSfxRecommendation(nodeId, summary) {
      const { sfxRecommendationByNodeId: known } = get();
      if (summary) set({ sfxRecommendationByNodeId: { ...known, [nodeId]: summary } });
      else if (known[nodeId]) set({ sfxRecommendationByNodeId: withoutKeys(known, [nodeId]) });
    },
  };
}
