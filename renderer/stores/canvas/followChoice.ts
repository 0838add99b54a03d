import { useProjectStore } from '../projects/useProjectStore';
import type { StoreAccess } from './canvasFacts';

/**
 * Whatever marks a node, takes a mark away or takes the node itself: the open panel shows the only one that is marked,
 * and when there is none the node tree takes its place.
 */
export function followChoice(set: StoreAccess['set']): StoreAccess['set'] {
  return (facts) => {
    if (!facts.nodes) return set(facts);
    const chosen = facts.nodes.filter(({ selected }) => selected);
    const selectedNodeId = chosen.length === 1 ? chosen[0]!.id : null;
    set({ ...facts, selectedNodeId });
    const { rightPanelMode, setRightPanelMode } = useProjectStore.getState();
    if (selectedNodeId === null && rightPanelMode === 'node-properties') setRightPanelMode('node-tree');
  };
}
