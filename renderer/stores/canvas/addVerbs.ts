/*
 * Turns requests for new nodes into canvas edits and has the view follow what was added. Changes
 * that may add nodes pass through a local `edit`, which compares the node ids before and after
 * `editCanvas` and focuses the first new one, so a change that adds nothing leaves the view alone.
 * Ids are made from the clock and a counter that outlives any single canvas.
 */
import {
  addAssetNodes,
  addCanvasNode,
  assetNodeData,
  type Canvas,
  canvasNodeId,
  layOutShots,
  syncDirectorFromStoryboard,
} from '../../../common/canvas';
import { connectedDirectorNodeId } from '../../../common/generation';
import type { AddVerbs, StoreAccess } from './canvasFacts';
import type { Edit } from './editVerbs';
import { canvasSurroundings } from './orderHelpers';

/**
 * Several ids may be made within one millisecond, when the clock alone would repeat itself.
 */
let madeCount = 0;

export function newCanvasNodeId(): string {
  madeCount += 1;
  return canvasNodeId(Date.now(), madeCount);
}

export function createAddVerbs({ get, set }: StoreAccess, editCanvas: Edit): AddVerbs {
  /** What is new may lie below the last of many. */
  const edit: Edit = (change) => {
    const there = new Set(get().nodes.map(({ id }) => id));
    editCanvas(change);
    const added = get().nodes.find(({ id }) => !there.has(id));
    if (!added) return;
    const canvasFocusSeq = get().canvasFocusSeq + 1;
    set({ canvasFocusNodeId: added.id, canvasFocusSeq, canvasFocusMove: 'reveal' });
  };
  return {
    addNode(node) {
      const id = newCanvasNodeId();
      edit((canvas) => addCanvasNode(canvas, { ...node, id }, canvasSurroundings()));
      // The change may have given the canvas back as it was, so the id counts only once the node
      // is found.
      return get().nodes.some((other) => other.id === id) ? id : undefined;
    },
    addAssets(assets, { parentId, groupId, position } = {}) {
      const projectId = get().loadedProjectId;
      if (!projectId) return;
      const surroundings = canvasSurroundings();
      if (parentId === undefined) {
        const place = { projectId, newId: newCanvasNodeId, groupId, position };
        edit((canvas) => addAssetNodes(canvas, assets, place, surroundings));
        return;
      }
      const add = (canvas: Canvas, { type, ...asset }: (typeof assets)[number]) => {
        // Other types leave the canvas as it is. Each asset is added to the canvas that the one
        // before it has left, so all of them make one edit.
        if (type !== 'image' && type !== 'video' && type !== 'audio') return canvas;
        const data = assetNodeData(projectId, { ...asset, type });
        const node = { id: newCanvasNodeId(), kind: type, parentId, groupId, data };
        return addCanvasNode(canvas, node, surroundings);
      };
      edit((canvas) => assets.reduce(add, canvas));
    },
    showAsset(nodeId, { name, path }) {
      const { loadedProjectId, patchNodeData } = get();
      if (loadedProjectId)
        patchNodeData(nodeId, assetNodeData(loadedProjectId, { name, path, type: 'image' }));
    },
    layOutShots: (shots) => edit((canvas) => layOutShots(canvas, shots, newCanvasNodeId)),
    fillDirector(storyboardId) {
      let directorId: string | undefined;
      // One that is there may hold a timeline that somebody has composed.
      const { nodes, edges, editWithUndo } = get();
      const hasDirector = connectedDirectorNodeId(storyboardId, nodes, edges) !== undefined;
      const fill = hasDirector ? editWithUndo : edit;
      fill((canvas) => {
        const filled = syncDirectorFromStoryboard(
          canvas,
          storyboardId,
          newCanvasNodeId(),
          canvasSurroundings(),
        );
        // Set while `fill` runs and read right after it: that holds only as long as the change is
        // applied at once.
        directorId = filled?.directorId;
        return filled?.canvas ?? canvas;
      });
      return directorId;
    },
  };
}
