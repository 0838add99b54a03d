interface TreeNode {
  id: string;
  type?: string;
  parentId?: string;
  data?: Record<string, unknown>;
}

/** A group of the canvas as the node tree lists it. */
export function buildGroupTreeItem<Node extends TreeNode>(group: Node, nodes: readonly Node[]) {
  const label = group.data?.label;
  return {
    id: group.id,
    label: typeof label === 'string' && label.trim() ? label : group.id,
    type: group.type ?? 'nodeGroup',
    children: nodes.filter((node) => node.parentId === group.id),
    isGroup: true as const,
  };
}
