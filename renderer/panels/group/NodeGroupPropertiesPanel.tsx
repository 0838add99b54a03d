/*
 * Shows the members of a group and the nodes that could join it, both narrowed by one search
 * field. The lists are worked out anew on each render from the canvas outline, and the buttons
 * call actions of the canvas store, so the panel holds no copy of who belongs where. Its own state
 * is just the search, whether the second list is open and whether the question before ungrouping
 * is shown. Renaming goes through `onUpdate`, as in other node panels.
 */
import { ChevronDown, Plus, Search, X } from 'lucide-react';
import { useState } from 'react';
import {
  type CanvasNode,
  type CanvasNodeType,
  groupableNodes,
  groupMembers,
  nodeDisplayLabel,
} from '../../../common/canvas';
import { NodeIdCopyButton } from '../../editors';
import { useTranslation } from '../../language';
import { useCanvasNode, useCanvasStore } from '../../stores';
import { Badge, Button, DeleteDialog, IconButton, Input, RowsInSight } from '../../widgets';
import { PanelFrame, PanelTitle } from '../frame/PanelFrame';
import { NODE_KINDS, NodeSign } from '../nodeKinds';
import type { NodePanelProps } from '../panelTypes';
import { useCanvasOutline } from '../useCanvasOutline';
import './NodeGroupPropertiesPanel.css';

/**
 * Both lists hand this to `RowsInSight` as the height of a row, so a change to how tall
 * `GroupMemberRow` is drawn belongs here too.
 */
const ROW_HEIGHT = 32;

/** The name of a group, who is in it and who could be. */
export function NodeGroupPropertiesPanel({ nodeId, data, onUpdate }: NodePanelProps<'nodeGroup'>) {
  const { t } = useTranslation();
  const nodes = useCanvasOutline();
  // Read once without subscribing: these are actions, and the nodes that are drawn come from the
  // hook above.
  const { ungroupGroup, toggleGroupCollapse, addNodesToGroup, removeNodeFromGroup } =
    useCanvasStore.getState();
  const [search, setSearch] = useState('');
  const [isListOpen, setListOpen] = useState(false);
  // Ungrouping waits for the dialog; the button in the foot merely opens it.
  const [isAsking, setAsking] = useState(false);

  // " Fog " becomes "fog" and finds "Foggy shore". An empty search lets everything pass, since
  // every string includes the empty one.
  const wanted = search.trim().toLowerCase();
  const passes = (node: CanvasNode) => nodeDisplayLabel(node).toLowerCase().includes(wanted);
  // Kept apart from `shown` because the badge counts all members: with five members and two
  // matches it says five above a list of two.
  const members = groupMembers(nodes, nodeId);
  // The text for "no members" hangs on this list, so it also appears when the search hides them
  // all.
  const shown = members.filter(passes);
  // Unlike the badge, the figure in this list's heading counts after the search. It is needed even
  // while the list is closed.
  const available = groupableNodes(nodes).filter(passes);

  return (
    <PanelFrame
      label={t('canvas.group.properties')}
      lead={<NodeIdCopyButton nodeId={nodeId} />}
      title={
        <PanelTitle
          value={data.label}
          label={t('canvas.group.name')}
          placeholder={t('canvas.group.namePlaceholder')}
          onChange={(label) => onUpdate({ label })}
        />
      }
      foot={
        <>
          <Button size="large" tone="danger" onClick={() => setAsking(true)}>
            {t('canvas.group.ungroup')}
          </Button>
          <Button size="large" className="group-panel__collapse" onClick={() => toggleGroupCollapse(nodeId)}>
            <ChevronDown size={16} className={data.collapsed ? 'group-panel__turned' : undefined} />
            {t(data.collapsed ? 'canvas.group.expand' : 'canvas.group.collapse')}
          </Button>
        </>
      }
    >
      <div className="group-panel__search">
        <Badge>{t('canvas.group.memberCount', { count: members.length })}</Badge>
        <Search size={16} />
        <Input
          type="search"
          value={search}
          placeholder={t('canvas.group.searchNodes')}
          aria-label={t('canvas.group.searchNodes')}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      <section>
        <h3 className="group-panel__heading">{t('canvas.group.membersTitle')}</h3>
        <RowsInSight rows={shown} keyOf={({ id }) => id} height={ROW_HEIGHT}>
          {({ id }) => (
            <GroupMemberRow nodeId={id} action="remove" onAction={() => removeNodeFromGroup(nodeId, id)} />
          )}
        </RowsInSight>
        {shown.length === 0 && <p className="group-panel__none">{t('canvas.group.noMembers')}</p>}
      </section>
      <section>
        <button
          type="button"
          className="group-panel__heading"
          aria-expanded={isListOpen}
          onClick={() => setListOpen(!isListOpen)}
        >
          <ChevronDown size={14} className={isListOpen ? undefined : 'group-panel__turned'} />
          {t('canvas.group.availableTitle')}
          <span className="tl-figures">{available.length}</span>
        </button>
        {isListOpen && (
          <RowsInSight rows={available} keyOf={({ id }) => id} height={ROW_HEIGHT}>
            {({ id }) => (
              <GroupMemberRow nodeId={id} action="add" onAction={() => addNodesToGroup(nodeId, [id])} />
            )}
          </RowsInSight>
        )}
        {isListOpen && available.length === 0 && (
          <p className="group-panel__none">{t('canvas.group.noAvailable')}</p>
        )}
      </section>
      {isAsking && (
        <DeleteDialog
          title={t('canvas.group.ungroup')}
          action={t('canvas.group.ungroup')}
          onClose={() => setAsking(false)}
          onDelete={() => ungroupGroup(nodeId)}
        >
          {t('canvas.group.confirmUngroup')}
        </DeleteDialog>
      )}
    </PanelFrame>
  );
}

/**
 * One row serves both lists.
 */
interface GroupMemberRowProps {
  nodeId: string;
  /**
   * Chooses the icon and its label and nothing more; what happens is up to `onAction`, so the two
   * must be passed to match.
   */
  action: 'add' | 'remove';
  onAction: () => void;
}

/** A click shows the node on the canvas; the panel of the group stays. */
function GroupMemberRow({ nodeId, action, onAction }: GroupMemberRowProps) {
  const { t } = useTranslation();
  // The row looks up its node by id for itself, and takes the label, kind and selection from there
  // instead of from the list.
  const node = useCanvasNode(nodeId);
  // A node can be gone from the store while a list still names it. The hooks stand above this line
  // because React needs them to run on every render.
  if (!node) return null;
  // The cast is a promise that `NODE_KINDS` has an entry for this type: reading `nameKey` further
  // down would throw without one.
  const kind = node.type as CanvasNodeType;
  return (
    <div className="group-panel__row" data-selected={node.selected || undefined}>
      <button
        type="button"
        className="group-panel__node"
        onClick={() => useCanvasStore.getState().focusNode(nodeId)}
      >
        <NodeSign kind={kind} />
        <span className="tl-one-line">{nodeDisplayLabel(node)}</span>
        <small>{t(NODE_KINDS[kind].nameKey)}</small>
      </button>
      <IconButton
        label={t(action === 'add' ? 'canvas.group.addToGroup' : 'canvas.group.removeFromGroup')}
        onClick={onAction}
      >
        {action === 'add' ? <Plus size={16} /> : <X size={16} />}
      </IconButton>
    </div>
  );
}
