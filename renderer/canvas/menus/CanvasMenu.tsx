/*
 * Turns a press of the second mouse button on the canvas into a context menu that fits what lies
 * under the pointer. The press is first sorted into a target: one node, several chosen nodes, or a
 * place on the empty canvas. That target is kept in state, and the entries are built from it at
 * render. A picked entry changes the canvas store, calls onDelete, or opens a dialog through a
 * second piece of state. The store is read through getState, so this component does not subscribe
 * to it.
 */
import { useReactFlow } from '@xyflow/react';
import { type MouseEvent, type ReactElement, useState } from 'react';
import {
  type CanvasNode,
  type CanvasNodeType,
  canJoinGroup,
  findGroupAtPoint,
  isCollapsed,
  nodeDisplayLabel,
} from '../../../common/canvas';
import { hasQuorvelStudioModel } from '../../../common/generation';
import { t } from '../../language';
import { NodeSign } from '../../panels';
import { useCanvasStore, useSettingsStore } from '../../stores';
import { ContextMenu, isEditableTarget, type MenuEntry, useToastStore } from '../../widgets';
import { CanvasMediaNodePickerModal } from '../picker/CanvasMediaNodePickerModal';
import { AddChildDialog } from './AddChildDialog';
import type { NewNodePlace } from './NewNodePlace';
import { ADD_SECTIONS, LAYOUT_ENTRIES, MENU_SIGNS } from './nodeActions';

/**
 * One of the three keys is present, and the "in" checks tell the cases apart by it. The nodes are
 * the ones found at the press and are not looked up again later.
 */
type Target = { node: CanvasNode } | { chosen: CanvasNode[] } | { place: NewNodePlace };

interface CanvasMenuProps {
  /** The element on which the second mouse button is pressed. */
  children: ReactElement;
  /** Asks before these nodes go. */
  onDelete: (nodeIds: readonly string[]) => void;
}

/** The menus of the canvas: of a node, of several chosen ones, and of the empty place between them. */
export function CanvasMenu({ children, onDelete }: CanvasMenuProps) {
  // getInternalNode gives a node with the handle bounds that React Flow has measured. inputOf
  // takes the id of the first target handle, and yields undefined or null when the node, the
  // handle or its id is missing.
  const { screenToFlowPosition, getInternalNode } = useReactFlow();
  /** Where links to a node end; some take none. */
  const inputOf: InputOf = (nodeId) => getInternalNode(nodeId)?.internals.handleBounds?.target?.[0]?.id;
  // Undefined until the first press, which gives an empty list of entries. Closing the menu does
  // not reset it; the next press replaces it.
  const [target, setTarget] = useState<Target>();
  // Keeps its own copy of the place, so that a later press, which changes the target, does not
  // move the node being made in the dialog.
  const [dialog, setDialog] = useState<{ is: 'text' | 'assets'; place: NewNodePlace }>();

  // Runs in the capture phase, so setTarget has been called before handlers that wait for the
  // event to bubble. Stopping the event here keeps it from those handlers as well.
  function open(event: MouseEvent) {
    const element = event.target as HTMLElement;
    const { nodes } = useCanvasStore.getState();
    const found = findTarget(element, nodes);
    // The map and texts being typed have no menu of the canvas.
    if (!found) return event.stopPropagation();
    if (found !== 'pane') {
      // The next key is for what the menu was about, too.
      if ('node' in found && !found.node.selected) useCanvasStore.getState().choose([found.node.id]);
      return setTarget(found);
    }
    // Window pixels become canvas coordinates, with pan and zoom taken into account. The search
    // for a group uses the converted point, so the conversion has to come first.
    const position = screenToFlowPosition({ x: event.clientX, y: event.clientY });
    setTarget({ place: { position, groupId: findGroupAtPoint(nodes, position) } });
  }

  return (
    <>
      <ContextMenu entries={target ? entriesOf(target, { onDelete, onDialog: setDialog, inputOf }) : []}>
        <div className="canvas-graph__pane" onContextMenuCapture={open}>
          {children}
        </div>
      </ContextMenu>
      {dialog?.is === 'text' && <AddChildDialog place={dialog.place} onClose={() => setDialog(undefined)} />}
      {dialog?.is === 'assets' && (
        <CanvasMediaNodePickerModal place={dialog.place} onClose={() => setDialog(undefined)} />
      )}
    </>
  );
}

/**
 * Gives 'pane' for the menu of an empty place and undefined for no menu at all. An element that is
 * in no node, such as the map, passes every check and ends as undefined.
 */
function findTarget(element: HTMLElement, nodes: CanvasNode[]): Target | 'pane' | undefined {
  // Edges run all over it, and answer on a broad strip.
  if (element.matches('.react-flow__pane') || element.closest('.react-flow__edge')) return 'pane';
  if (isEditableTarget(element)) return undefined;
  const chosen = nodes.filter(({ selected }) => selected);
  if (element.matches('.react-flow__nodesselection-rect')) {
    // React Flow lays this rectangle over chosen nodes, so the press hits it and not a node. A
    // single chosen node gets its own menu, and with none the result is undefined.
    return chosen.length > 1 ? { chosen } : chosen[0] && { node: chosen[0] };
  }
  const nodeId = element.closest<HTMLElement>('.react-flow__node')?.dataset.id;
  const node = nodes.find(({ id }) => id === nodeId);
  if (!node) return undefined;
  // The room inside a group is for new members; its own menu is at its name.
  if (node.type === 'nodeGroup' && !isCollapsed(node) && !element.closest('.node-group__header'))
    return 'pane';
  // With A and B chosen, a press on A gives the menu for both. A press on an unchosen C gives the
  // menu of C alone, and open then chooses C.
  return node.selected && chosen.length > 1 ? { chosen } : { node };
}

type InputOf = (nodeId: string) => string | null | undefined;

interface Doings {
  onDelete: (nodeIds: readonly string[]) => void;
  inputOf: InputOf;
  onDialog: (dialog: { is: 'text' | 'assets'; place: NewNodePlace }) => void;
}

function entriesOf(target: Target, doings: Doings): MenuEntry[] {
  if ('chosen' in target) return entriesOfChosen(target.chosen, doings);
  if ('place' in target)
    return [{ heading: t('canvas.paneContext.header') }, ...addEntries(target.place, doings)];

  const { node } = target;
  const remove: MenuEntry = {
    label: t('canvas.context.delete'),
    icon: MENU_SIGNS.delete,
    danger: true,
    onSelect: () => doings.onDelete([node.id]),
  };
  const heading = { heading: nodeDisplayLabel(node) };
  if (node.type === 'nodeGroup') {
    return [
      heading,
      {
        label: t('canvas.group.ungroup'),
        icon: MENU_SIGNS.ungroup,
        onSelect: () => useCanvasStore.getState().ungroupGroup(node.id),
      },
      'separator',
      remove,
    ];
  }
  // The new node hangs under this one and goes into the same group, as node.parentId names the
  // group and not a linked node. No position is passed, unlike for an empty place.
  const place = { parentId: node.id, groupId: node.parentId };
  return [heading, ...addEntries(place, doings), 'separator', remove];
}

function addEntries(place: NewNodePlace, { onDialog }: Doings): MenuEntry[] {
  // The three sections give 3 headings, 16 entries and 2 separators, 21 items in all, since the
  // first section has no separator before it.
  return ADD_SECTIONS.flatMap(({ headingKey, entries }, at) => [
    ...(at > 0 ? (['separator'] as const) : []),
    { heading: t(headingKey) },
    ...entries.map(({ kind, labelKey, titleKey }) => ({
      label: t(labelKey),
      icon: kind === 'assets' ? MENU_SIGNS.assets : <NodeSign kind={kind} />,
      // Scenes and assets go through a dialog, so no node is added yet and the dialog receives the
      // place. Other kinds are added at once.
      onSelect: () => {
        if (kind === 'canvasScene') onDialog({ is: 'text', place });
        else if (kind === 'assets') onDialog({ is: 'assets', place });
        else void addAndOpen(kind, place, titleKey);
      },
    })),
  ]);
}

async function addAndOpen(kind: CanvasNodeType, place: NewNodePlace, titleKey?: string): Promise<void> {
  if (kind === 'quorvelStudio') {
    await useSettingsStore.getState().ensureModelsLoaded();
    // The settings are read anew after the wait, because a state object taken before it may lack
    // the models just loaded. Without a fitting model the user gets a warning and no node is
    // added.
    if (!hasQuorvelStudioModel(useSettingsStore.getState().availableModels)) {
      const message = t('canvas.quorvelStudio.modelUnavailable');
      useToastStore.getState().addToast({ message, tone: 'warning' });
      return;
    }
  }
  const { addNode, choose } = useCanvasStore.getState();
  // Kinds without a titleKey, such as aiVideoUpscale, get no label from here. If addNode returns
  // no id, nothing is chosen and no panel opens.
  const nodeId = addNode({ kind, ...place, data: titleKey ? { label: t(titleKey) } : {} });
  // It has nothing to show yet: what it is to make comes next.
  if (nodeId) choose([nodeId], { opensPanel: true });
}

function entriesOfChosen(chosen: readonly CanvasNode[], { onDelete, inputOf }: Doings): MenuEntry[] {
  const { createGroup, layOutNodes } = useCanvasStore.getState();
  const ids = chosen.map(({ id }) => id);
  const canBeGroup = chosen.length > 1 && chosen.every(canJoinGroup);
  // Members go with their group, and have their places in it.
  const movable = chosen.filter(({ parentId }) => parentId === undefined || !ids.includes(parentId));
  // Layout works on nodes outside groups. With group G, its member A and a free node B chosen,
  // movable is G and B, and layout is on. With A and B chosen but not G, A stays in movable with a
  // parentId, and the layout entries are disabled.
  const canBeLaidOut = movable.every(({ parentId }) => parentId === undefined);
  return [
    { heading: t('canvas.multiSelect.header', { count: chosen.length }) },
    ...(canBeGroup
      ? [
          { heading: t('canvas.multiSelect.groupGroup') },
          {
            label: t('canvas.multiSelect.createGroup'),
            icon: MENU_SIGNS.group,
            onSelect: () => void createGroup(ids),
          },
          'separator' as const,
        ]
      : []),
    ...linkEntries(chosen, inputOf),
    { heading: t('canvas.multiSelect.layoutGroup') },
    ...LAYOUT_ENTRIES.map(({ layout, labelKey, Icon }) => ({
      label: t(labelKey),
      icon: <Icon size={16} />,
      disabled: !canBeLaidOut,
      onSelect: () =>
        void layOutNodes(
          layout,
          movable.map(({ id }) => id),
        ),
    })),
    'separator',
    { heading: t('canvas.multiSelect.batchGroup') },
    {
      label: t('canvas.multiSelect.deleteSelected'),
      icon: MENU_SIGNS.delete,
      danger: true,
      onSelect: () => onDelete(ids),
    },
  ];
}

/** Links two nodes, or parts them: what a pointer does by drawing. */
function linkEntries(chosen: readonly CanvasNode[], inputOf: InputOf): MenuEntry[] {
  const [one, other] = chosen;
  if (!one || !other || chosen.length > 2) return [];
  const { edges, connectNodes, applyEdgeChanges } = useCanvasStore.getState();
  // Each direction is judged by itself. With A linked to B, the menu can offer to unlink A from B
  // and also to link B to A.
  const entries = [[one, other] as const, [other, one] as const].flatMap(([from, to]): MenuEntry[] => {
    // Two nodes may bear the same name, which makes both labels alike; the key with the id of the
    // starting node still tells the entries apart.
    const names = { from: nodeDisplayLabel(from), to: nodeDisplayLabel(to) };
    // Holds every edge in this direction, so parallel edges are removed together.
    const drawn = edges.filter(({ source, target }) => source === from.id && target === to.id);
    const targetHandle = inputOf(to.id);
    if (drawn.length > 0) {
      return [
        {
          key: `${from.id}-off`,
          label: t('canvas.multiSelect.unlink', names),
          icon: MENU_SIGNS.unlink,
          onSelect: () => applyEdgeChanges(drawn.map(({ id }) => ({ id, type: 'remove' }))),
        },
      ];
    }
    // A new link needs an input at its end and cannot start at a group. The check comes after the
    // one for drawn edges, so an existing link can be parted even where a new one would not be
    // offered.
    if (!targetHandle || from.type === 'nodeGroup') return [];
    return [
      {
        key: `${from.id}-on`,
        label: t('canvas.multiSelect.link', names),
        icon: MENU_SIGNS.link,
        onSelect: () => connectNodes({ source: from.id, target: to.id, targetHandle }),
      },
    ];
  });
  return entries.length > 0 ? [{ heading: t('canvas.multiSelect.linkGroup') }, ...entries, 'separator'] : [];
}
