/*
 * Nodes and edges become sections, and these, with the search text and the closed keys, become one
 * flat list of rows. The list is flat so that `RowsInSight` can draw a part of it; depth survives
 * as a number that the style turns into `--depth`. A section row opens and closes, while a node
 * row selects its node and moves the canvas to it.
 */
import { ChevronDown, ListTree } from 'lucide-react';
import { type CSSProperties, useMemo, useState } from 'react';
import { type CanvasNodeType, countAiNodeProgress, nodeDisplayLabel } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { NODE_KINDS, NodeSign, PanelFrame, useCanvasOutline } from '../../panels';
import { useCanvasNode, useCanvasStore } from '../../stores';
import { Badge, Input, RowsInSight } from '../../widgets';
import { ExportAssetsButton } from '../export/ExportAssetsButton';
import { buildTreeSections, type TreeRow, treeRows } from './treeRows';
import './CanvasNodeTreePanel.css';

/**
 * One height for all kinds of rows, handed to `RowsInSight`; a row styled to another height would
 * no longer agree with it.
 */
const ROW_HEIGHT = 32;

/** All nodes of the canvas, by scene and group. A click shows one there, and its properties here. */
export function CanvasNodeTreePanel() {
  const { t } = useTranslation();
  const nodes = useCanvasOutline();
  const edges = useCanvasStore((canvas) => canvas.edges);
  const [search, setSearch] = useState('');
  // Holds row keys, not node ids: a group shown in two places can be closed in one and open in the
  // other. As the closed ones are kept, a new section starts open.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const sections = useMemo(() => buildTreeSections(nodes, edges), [nodes, edges]);
  const rows = useMemo(
    () => treeRows(nodes, sections, { search, closed }),
    [nodes, sections, search, closed],
  );
  // Counted over all nodes, so the badges stay the same while a search narrows the rows.
  const { total, completed, failed } = useMemo(() => countAiNodeProgress(nodes), [nodes]);

  function toggle(key: string) {
    // A copy, because the memo of the rows compares by identity: changing the old set in place
    // would show nothing. `delete` answers `false` for a key that was not in it, and that is when
    // the key is added.
    const next = new Set(closed);
    if (!next.delete(key)) next.add(key);
    setClosed(next);
  }

  return (
    <PanelFrame
      label={t('canvas.tree.title')}
      lead={<ListTree size={16} />}
      title={t('canvas.tree.title')}
      actions={<ExportAssetsButton />}
    >
      <div className="node-tree__head">
        <div className="node-tree__counts tl-figures">
          <Badge>{t('canvas.tree.nodeCount', { count: nodes.length })}</Badge>
          {total > 0 && <Badge>{t('canvas.tree.aiProgress', { completed, total })}</Badge>}
          {failed > 0 && <Badge tone="danger">{t('canvas.tree.aiFailed', { count: failed })}</Badge>}
        </div>
        <Input
          type="search"
          value={search}
          placeholder={t('canvas.tree.searchPlaceholder')}
          aria-label={t('canvas.tree.searchPlaceholder')}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      {sections.length === 0 ? (
        <p className="node-tree__empty">{t('canvas.tree.empty')}</p>
      ) : (
        <nav className="node-tree">
          <RowsInSight rows={rows} keyOf={({ key }) => key} height={ROW_HEIGHT}>
            {(row) => <Row row={row} onToggle={toggle} />}
          </RowsInSight>
        </nav>
      )}
    </PanelFrame>
  );
}

function Row({ row, onToggle }: { row: TreeRow; onToggle: (key: string) => void }) {
  const { t } = useTranslation();
  if (row.is === 'caption') return <p className="node-tree__caption">{t('canvas.tree.ungrouped')}</p>;
  const place = { '--depth': row.depth } as CSSProperties;
  if (row.is === 'node') return <CanvasNodeTreeRow node={row.node} style={place} />;

  // What is left here is a scene or a group. `treeRows` turns the orphans into a caption and plain
  // nodes, so the cast below never meets a kind without an entry for its sign and name. The number
  // in the row counts the direct children, including those that a search hides.
  const { section, isOpen } = row;
  const kind = section.type as CanvasNodeType;
  return (
    <button
      type="button"
      className="node-tree__row node-tree__row--section"
      style={place}
      aria-expanded={isOpen}
      onClick={() => onToggle(row.key)}
    >
      <ChevronDown size={14} />
      <NodeSign kind={kind} />
      <span className="tl-one-line">{section.label}</span>
      <small className="tl-figures">
        {t(NODE_KINDS[kind].nameKey)} {section.children.length}
      </small>
    </button>
  );
}

function CanvasNodeTreeRow({
  node,
  style,
}: {
  node: Extract<TreeRow, { is: 'node' }>['node'];
  style: CSSProperties;
}) {
  const { t } = useTranslation();
  // Each row follows its own node, so the selection need not pass through the panel.
  const isSelected = useCanvasNode(node.id)?.selected;
  const kind = node.type as CanvasNodeType;
  function show() {
    const { choose, focusNode } = useCanvasStore.getState();
    // Chosen before it is focused, with the wish that its properties open.
    choose([node.id], { opensPanel: true });
    focusNode(node.id);
  }
  return (
    <button
      type="button"
      className="node-tree__row"
      style={style}
      aria-current={isSelected || undefined}
      onClick={show}
    >
      <NodeSign kind={kind} />
      <span className="tl-one-line">{nodeDisplayLabel(node)}</span>
      <small>{t(NODE_KINDS[kind].nameKey)}</small>
    </button>
  );
}
