/*
 * First the nodes are sorted into sections: scenes with the nodes their edges lead to, then groups
 * with their members, then the rest. `treeRows` flattens these, applies search and closed keys,
 * and unfolds groups met under a scene. Only nodes without a parent are sorted here; members come
 * in through their group.
 */
import { type CanvasEdge, type CanvasNode, nodeDisplayLabel } from '../../../common/canvas';
import { buildGroupTreeItem } from '../../stores';

/** A scene with what hangs under it, a group with its members, or all that belongs to neither. */
export interface TreeSection {
  id: string;
  label: string;
  type: 'canvasScene' | 'nodeGroup' | 'orphans';
  children: CanvasNode[];
}

export type TreeRow =
  | { is: 'section'; key: string; section: TreeSection; depth: number; isOpen: boolean }
  | { is: 'caption'; key: string }
  | { is: 'node'; key: string; node: CanvasNode; depth: number };

export function buildTreeSections(nodes: CanvasNode[], edges: readonly CanvasEdge[]): TreeSection[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  // A set, so two edges from a scene to the same node give one row and no doubled key. Edges to a
  // node that is not there are passed over.
  const followers = new Map<string, Set<CanvasNode>>();
  for (const { source, target } of edges) {
    const node = byId.get(target);
    if (node) followers.set(source, (followers.get(source) ?? new Set()).add(node));
  }
  const isTop = ({ parentId }: CanvasNode) => parentId === undefined;
  const top = nodes.filter(isTop);
  const scenes = top
    .filter(({ type }) => type === 'canvasScene')
    .map(
      (scene): TreeSection => ({
        id: scene.id,
        label: nodeDisplayLabel(scene),
        type: 'canvasScene',
        children: [...(followers.get(scene.id) ?? [])].filter(isTop),
      }),
    );
  const groups = top.filter(({ type }) => type === 'nodeGroup').map((group) => groupSection(group, nodes));
  const sections = [...scenes, ...groups];
  // Sections count as placed along with their children, or scenes and groups would turn up among
  // the orphans again.
  const placed = new Set(sections.flatMap(({ id, children }) => [id, ...children.map((child) => child.id)]));
  const orphans = top.filter(({ id }) => !placed.has(id));
  if (orphans.length > 0) sections.push({ id: 'orphans', label: '', type: 'orphans', children: orphans });
  return sections;
}

function groupSection(group: CanvasNode, nodes: CanvasNode[]): TreeSection {
  const { id, label, children } = buildGroupTreeItem(group, nodes);
  return { id, label, type: 'nodeGroup', children };
}

/** The rows in sight: what is closed has no children, and with a search only what it finds is there. */
export function treeRows(
  nodes: CanvasNode[],
  sections: readonly TreeSection[],
  { search, closed }: { search: string; closed: ReadonlySet<string> },
): TreeRow[] {
  // An empty search is found in any label, so it needs no case of its own.
  const wanted = search.trim().toLowerCase();
  const passes = (label: string) => label.toLowerCase().includes(wanted);

  /** A group that is linked to scenes stands under each of them and by itself: a key names the way to its row. */
  function rowsOf(section: TreeSection, depth = 0, above = ''): TreeRow[] {
    // Group `g` linked to scene `s` gets the keys `s/g` and `g`, and its member `n` gets `s/g/n`
    // and `g/n`.
    const key = above + section.id;
    const rows = section.children.flatMap((node): TreeRow[] => {
      if (node.type === 'nodeGroup') return rowsOf(groupSection(node, nodes), depth + 1, `${key}/`);
      return passes(nodeDisplayLabel(node))
        ? [{ is: 'node', key: `${key}/${node.id}`, node, depth: depth + 1 }]
        : [];
    });
    // Judged before closing: a closed section stays if a child matches, and an empty one stays if
    // its own label does.
    if (rows.length === 0 && !passes(section.label)) return [];
    const isOpen = !closed.has(key);
    return [{ is: 'section', key, section, depth, isOpen }, ...(isOpen ? rows : [])];
  }

  // Orphans have no section row that could be closed; their caption goes when the search finds
  // none of them.
  return sections.flatMap((section) => {
    if (section.type !== 'orphans') return rowsOf(section);
    const found = section.children.filter((node) => passes(nodeDisplayLabel(node)));
    if (found.length === 0) return [];
    return [
      { is: 'caption', key: 'orphans' },
      ...found.map((node): TreeRow => ({ is: 'node', key: `orphans/${node.id}`, node, depth: 0 })),
    ];
  });
}
