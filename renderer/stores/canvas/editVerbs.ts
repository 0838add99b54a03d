/*
 * Builds the functions that change the nodes and edges of the open canvas: reports from the graph
 * widget, links, data patches, layout, deletion, groups and undo. Changes meant to be kept run
 * through `edit`, which compares old and new arrays by reference, marks the canvas dirty and
 * raises `changeVersion`. `editWithUndo` wraps it and records the state before and after.
 * Selection, style patches and reports the user did not cause go straight to `set`, so they leave
 * the dirty mark alone. The undo steps live in a closure, while `canUndo` in the store decides
 * whether they still count.
 */
import { applyEdgeChanges, applyNodeChanges, type Edge, type Node, type NodeChange } from '@xyflow/react';
import {
  addNodesToGroup,
  type Canvas,
  type CanvasEdge,
  type CanvasNode,
  type CanvasStep,
  createCanvasEdge,
  createGroup,
  deleteNodes,
  followLinkedPictures,
  followVoice,
  mapNodes,
  patchData,
  patchNodes,
  refitExpandedGroups,
  removeNodeFromGroup,
  takeBack,
  toggleGroupCollapse,
  ungroupGroup,
} from '../../../common/canvas';
import { withoutKeys } from '../../../common/generation';
import { t } from '../../language';
import { useToastStore } from '../../widgets';
import type { CanvasFacts, EditVerbs, FileVerbs, StoreAccess } from './canvasFacts';
import type { OpenCanvas } from './fileVerbs';
import { findPlaces } from './findPlaces';
import { concernsInputs, type InputSync } from './InputSync';
import { rememberCanvas } from './rememberCanvas';

const UNDO_LIMIT = 50;

/** An edit of the open canvas, with other facts that change along. */
export type Edit = (change: (canvas: Canvas) => Canvas, facts?: Partial<CanvasFacts>) => void;

/** Every edit goes through here: it is saved in a moment, and inputs follow the links. */
export function createEdit({ get, set }: StoreAccess, inputs: InputSync): Edit {
  return (change, facts = {}) => {
    const { nodes, edges, changeVersion } = get();
    const changed = followLinkedPictures({ nodes, edges }, change({ nodes, edges }));
    // The comparison is by reference, so a change that does nothing must hand back the same
    // arrays. In that case `facts` are not stored either.
    if (changed.nodes === nodes && changed.edges === edges) return;
    set({ ...changed, ...facts, isDirty: true, changeVersion: changeVersion + 1 });
    // Only a new edge array or another node count updates the inputs here. A patch inside a node
    // passes unnoticed, which is why `patchNodeData` asks for the update itself.
    if (changed.edges !== edges || changed.nodes.length !== nodes.length) inputs.update();
  };
}

export function createEditVerbs(
  { get, set }: StoreAccess,
  edit: Edit,
  inputs: InputSync,
  { saveCanvas, freeLostNodes }: Pick<OpenCanvas & FileVerbs, 'saveCanvas' | 'freeLostNodes'>,
): EditVerbs {
  let undoStack: CanvasStep[] = [];
  const editNodes = (change: (nodes: CanvasNode[]) => CanvasNode[]) =>
    edit(({ nodes, edges }) => ({ nodes: change(nodes), edges }));

  /** An edit that `undo` takes back. */
  function editWithUndo(change: (canvas: Canvas) => Canvas): void {
    const { nodes, edges } = get();
    edit(change);
    // Read back from the store rather than taken from `change`, because `edit` also runs
    // `followLinkedPictures`, and the step has to hold what was really stored.
    const after = { nodes: get().nodes, edges: get().edges };
    if (after.nodes === nodes && after.edges === edges) return;
    const earlier = get().canUndo ? undoStack : []; // else they are of another canvas
    // The oldest step falls out first: with 50 steps kept, a new one makes 51 and the slice keeps
    // the last 50.
    undoStack = [...earlier, { before: { nodes, edges }, after }].slice(-UNDO_LIMIT);
    set({ canUndo: true });
  }

  return {
    editCanvas: (change) => edit(change),
    editWithUndo,

    applyNodeChanges(reported) {
      const isEdit = reported.some(isByUser);
      // A single change by the user makes the whole batch an edit, the widget's own moves
      // included. Without one, those moves are dropped, while selections and plain measurements
      // stay.
      const changes = isEdit ? reported : reported.filter((change) => !isGuess(change));
      const moved = new Set(changes.flatMap((change) => (changesBox(change) ? change.id : [])));
      const change = (nodes: CanvasNode[]) => {
        const changed = keepSizes(changes, applyNodeChanges(changes, nodes as Node[]) as CanvasNode[]);
        // Groups are refitted only if a moved or resized node is a group or sits in one; dragging
        // a free node skips that work.
        const isGrouped = changed.some(
          ({ id, type, parentId }) => moved.has(id) && (parentId !== undefined || type === 'nodeGroup'),
        );
        return isGrouped ? refitExpandedGroups(changed) : changed;
      };
      if (isEdit) editNodes(change);
      else if (changes.length > 0) set({ nodes: change(get().nodes) });
    },
    applyEdgeChanges(changes) {
      const change = (edges: CanvasEdge[]) => applyEdgeChanges(changes, edges as Edge[]) as CanvasEdge[];
      // Removing a link can be undone; other link changes go through plain `edit`, and a batch of
      // selections alone bypasses both.
      const editEdges = changes.some(({ type }) => type === 'remove') ? editWithUndo : edit;
      if (changes.some(({ type }) => type !== 'select')) {
        editEdges(({ nodes, edges }) => ({ nodes, edges: change(edges) }));
      } else set({ edges: change(get().edges) });
    },
    connectNodes({ source, target, sourceHandle, targetHandle }) {
      // A link from a node to itself lies under it, where nobody finds it again.
      if (!source || !target || source === target) return;
      const link = createCanvasEdge(source, target, sourceHandle ?? undefined, targetHandle ?? undefined);
      // When the id is already there, the same array goes back, so no second entry appears and the
      // reference check in `edit` sees no new edges.
      edit(({ nodes, edges }) => ({
        nodes,
        edges: edges.some(({ id }) => id === link.id) ? edges : [...edges, link],
      }));
    },

    patchNodeData(nodeId, patch) {
      edit((canvas) => {
        const nodes = mapNodes(canvas.nodes, (node) => (node.id === nodeId ? patchData(node, patch) : node));
        // Both are undefined when no node has this id. What `followVoice` derives from the pair is
        // applied in the same edit, so it is stored together with the patch.
        const [before, after] = [canvas.nodes, nodes].map((list) => list.find(({ id }) => id === nodeId));
        return { nodes: patchNodes(nodes, followVoice(before, after, canvas)), edges: canvas.edges };
      });
      const { sfxRecommendationByNodeId: known } = get();
      // Any status other than "idle" drops the recommendation kept for this node; a patch without
      // a status leaves it.
      const isAtWork = typeof patch.status === 'string' && patch.status !== 'idle';
      if (isAtWork && known[nodeId]) set({ sfxRecommendationByNodeId: withoutKeys(known, [nodeId]) });
      if (concernsInputs(patch)) inputs.update();
    },
    patchNodeStyle(nodeId, style) {
      const { nodes } = get();
      // The width alone decides: a style with the same width leaves the node as it is.
      const changed = mapNodes(nodes, (node) =>
        node.id === nodeId && node.style?.width !== style.width
          ? { ...node, style: { ...node.style, ...style } }
          : node,
      );
      if (changed !== nodes) set({ nodes: changed });
    },
    async layOutNodes(layout, nodeIds) {
      // Taken before the wait, so that a result arriving after the canvas has changed hands is
      // thrown away.
      const isOpen = rememberCanvas(get);
      const { nodes, edges } = get();
      const chosen = new Set(nodeIds ?? nodes.map(({ id }) => id));
      // A link counts only if both its ends are chosen: with A and B chosen, A to B goes along and
      // B to C stays out.
      const question = {
        layout,
        nodes: nodes.filter(({ id }) => chosen.has(id)),
        edges: edges.filter(({ source, target }) => chosen.has(source) && chosen.has(target)),
      };
      // With the graph layout behind it, which only this needs.
      const [{ moveToLayout }, placed] = await Promise.all([
        import('../../../common/canvas/layout'),
        findPlaces(question),
      ]);
      // The places are applied to the nodes as they are now, not to those read before the wait, so
      // edits made meanwhile survive.
      if (isOpen()) editWithUndo((now) => ({ nodes: moveToLayout(now.nodes, placed), edges: now.edges }));
    },

    deleteNodes(nodeIds) {
      const { nodes, edges, quorvelEnhanceByNodeId: enhanced } = get();
      const { canvas, deleted } = deleteNodes({ nodes, edges }, nodeIds);
      if (deleted.length === 0) return;
      // Goes by the nodes really deleted, not by the ids asked for, and does not wait for the
      // cancelling to finish.
      for (const { id } of deleted) if (enhanced[id]) void get().cancelStudioEnhance(id);
      editWithUndo(() => canvas);
    },
    undo() {
      const last = get().canUndo ? undoStack.at(-1) : undefined;
      if (!last) return 0;
      undoStack = undoStack.slice(0, -1);
      const there = new Set(get().nodes.map(({ id }) => id));
      // Plain `edit`, so that taking back is not itself recorded as a step.
      edit((canvas) => takeBack(last, canvas));
      set({ canUndo: undoStack.length > 0 });
      // Only nodes that were missing before count: if a was there and now a and b are, b gets
      // selected and the result is 1. Undoing a mere move returns 0, as does an empty stack.
      const back = get().nodes.flatMap(({ id }) => (there.has(id) ? [] : id));
      if (back.length > 0) get().choose(back);
      // The job of a node may have ended while the node was away.
      void freeLostNodes();
      return back.length;
    },
    async clearCanvas() {
      editWithUndo(() => ({ nodes: [], edges: [] }));
      set({ selectedShotId: null });
      await saveCanvas();
    },

    createGroup(nodeIds) {
      const groupId = `group-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`;
      const name = t('canvas.multiSelect.groupGroup');
      const grouped = createGroup(get().nodes, nodeIds, groupId, name);
      if (!grouped) {
        useToastStore.getState().addToast({ message: t('canvas.group.createFailed'), tone: 'warning' });
        return undefined;
      }
      // The graph widget keeps members inside: a frame that does not fit yet would push the lowest ones out of place.
      editNodes(() => refitExpandedGroups(grouped));
      get().choose([groupId]);
      return groupId;
    },
    ungroupGroup: (groupId) => editNodes((nodes) => ungroupGroup(nodes, groupId)),
    toggleGroupCollapse: (groupId) => editNodes((nodes) => toggleGroupCollapse(nodes, groupId)),
    addNodesToGroup: (groupId, nodeIds) => editNodes((nodes) => addNodesToGroup(nodes, groupId, nodeIds)),
    removeNodeFromGroup: (groupId, nodeId) =>
      editNodes((nodes) => removeNodeFromGroup(nodes, groupId, nodeId)),
  };
}

const changesBox = (change: NodeChange): change is Extract<NodeChange, { type: 'position' | 'dimensions' }> =>
  change.type === 'position' || change.type === 'dimensions';

/** The widget also reports the sizes of the first draw, and what it does to groups around their members. */
function isByUser(change: NodeChange): boolean {
  // `dragging` is false on the final report of a drag, which still belongs to the user; only a
  // missing value marks the widget's own move.
  if (change.type === 'position') return change.dragging !== undefined;
  if (change.type === 'dimensions') return change.resizing !== undefined;
  return change.type !== 'select';
}

/**
 * Where the widget puts groups and their members by itself. While the user drags a member that is right; on the first
 * draw it knows no sizes yet, and would carry them off.
 */
function isGuess(change: NodeChange): boolean {
  return change.type === 'position' || (change.type === 'dimensions' && Boolean(change.setAttributes));
}

/** The file knows no other size than the style's. */
function keepSizes(changes: NodeChange[], nodes: CanvasNode[]): CanvasNode[] {
  // Takes only sizes from a resize by the user, its last report with `resizing` false included. If
  // a node appears twice, the later size wins.
  const sizes = new Map(
    changes.flatMap((change) =>
      change.type === 'dimensions' && change.resizing !== undefined && change.dimensions
        ? [[change.id, change.dimensions] as const]
        : [],
    ),
  );
  if (sizes.size === 0) return nodes;
  return mapNodes(nodes, (node) => {
    const size = sizes.get(node.id);
    // Width and height replace those in the style and its other keys stay: 200 wide, resized to
    // 300 by 120, is stored as 300 by 120.
    return size ? { ...node, style: { ...node.style, ...size } } : node;
  });
}
