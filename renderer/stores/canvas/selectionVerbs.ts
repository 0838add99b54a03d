/*
 * Marks the chosen nodes and links in the store, brings a node into focus and keeps sound effect
 * recommendations by node. Focusing builds on choosing: it opens the node's group through `edit`,
 * then marks the node, then asks for the camera move. The rest goes through `set` alone.
 */
import { expandGroupOfNode, keepList } from '../../../common/canvas';
import { withoutKeys } from '../../../common/generation';
import { useProjectStore } from '../projects/useProjectStore';
import type { SelectionVerbs, StoreAccess } from './canvasFacts';
import type { Edit } from './editVerbs';

/** What the user looks at. Only a group that opens for it is an edit. */
export function createSelectionVerbs({ get, set }: StoreAccess, edit: Edit): SelectionVerbs {
  return {
    choose(nodeIds, { links = [], opensPanel = false } = {}) {
      const { nodes, edges } = get();
      // Replaces the whole choice: without `links`, every edge loses its mark.
      set({ nodes: mark(nodes, nodeIds), edges: mark(edges, links) });
      const mode = get().selectedNodeId === null ? 'node-tree' : 'node-properties';
      if (opensPanel) useProjectStore.getState().setRightPanelMode(mode);
    },
    selectShot: (selectedShotId) => set({ selectedShotId }),
    focusNode(nodeId) {
      edit(({ nodes, edges }) => ({ nodes: expandGroupOfNode(nodes, nodeId).nodes, edges }));
      get().choose([nodeId]);
      // The counter makes a repeated focus on the same node visible as a change, for instance from
      // 4 to 5.
      set({ canvasFocusNodeId: nodeId, canvasFocusSeq: get().canvasFocusSeq + 1, canvasFocusMove: 'centre' });
    },
    setSfxRecommendation(nodeId, summary) {
      const { sfxRecommendationByNodeId: known } = get();
      if (summary) set({ sfxRecommendationByNodeId: { ...known, [nodeId]: summary } });
      else if (known[nodeId]) set({ sfxRecommendationByNodeId: withoutKeys(known, [nodeId]) });
    },
  };
}

/** One whose mark stays as it was stays the same object. */
function mark<Item extends { id: string; selected?: boolean }>(
  items: Item[],
  ids: readonly string[],
): Item[] {
  // With "a" marked and only "b" asked for, both become new objects, while an unmarked "c" stays
  // itself; a missing `selected` counts as false.
  const chosen = new Set(ids);
  const marked = items.map((item) => {
    const selected = chosen.has(item.id);
    return selected === Boolean(item.selected) ? item : { ...item, selected };
  });
  return keepList(items, marked);
}
