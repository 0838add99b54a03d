import type { CanvasNode } from '../CanvasDocument';
import type { Point } from '../nodes/boxes';
import { DEFAULT_NODE_HEIGHT, DEFAULT_NODE_WIDTH, estimateNodeSize, type Size } from '../nodes/nodeSize';
import { resolveOverlaps } from './layeredLayout';
import type { PlacedNode } from './simpleLayouts';

/** How wide the columns are by which nodes count as lying one below the other. */
const COLUMN_WIDTH = 80;

/** A layout while it is being refined: the places so far, in the canvas and in the groups. */
export class LayoutDraft {
  private readonly places: Map<string, Point>;

  constructor(
    readonly nodes: ReadonlyMap<string, CanvasNode>,
    placed: readonly PlacedNode[],
    /** Of the groups, as they will be. */
    private readonly sizes: Map<string, Size>,
  ) {
    this.places = new Map(placed.map(({ id, position }) => [id, position]));
  }

  has(id: string): boolean {
    return this.places.has(id);
  }

  ids(): string[] {
    return [...this.places.keys()];
  }

  /** With a last look at what lies too close after all: the refinements know nothing of other columns. */
  results(): PlacedNode[] {
    const placed = [...this.places].map(([id, position]) => ({ id, position }));
    const frames = new Set(placed.map(({ id }) => this.nodes.get(id)?.parentId));
    return [...frames].flatMap((frame) =>
      resolveOverlaps(
        placed.filter(({ id }) => this.nodes.get(id)?.parentId === frame),
        (id) => this.size(id),
      ),
    );
  }

  /** As it is stored: in a group from the group's corner. */
  place(id: string): Point {
    return this.places.get(id) ?? { x: 0, y: 0 };
  }

  moveToY(id: string, y: number): void {
    this.places.set(id, { ...this.place(id), y });
  }

  size(id: string): Size {
    const node = this.nodes.get(id);
    const unknown = { width: DEFAULT_NODE_WIDTH, height: DEFAULT_NODE_HEIGHT };
    const known = this.sizes.get(id) ?? (node ? estimateNodeSize(node) : unknown);
    this.sizes.set(id, known);
    return known;
  }

  /** The corner of the group that holds the node; the canvas's own for every other node. */
  groupCorner(id: string): Point {
    const group = this.nodes.get(id)?.parentId;
    return group === undefined ? { x: 0, y: 0 } : this.place(group);
  }

  /** On the canvas. */
  corner(id: string): Point {
    const [group, own] = [this.groupCorner(id), this.place(id)];
    return { x: group.x + own.x, y: group.y + own.y };
  }

  centre(id: string): Point {
    const [corner, { width, height }] = [this.corner(id), this.size(id)];
    return { x: corner.x + width / 2, y: corner.y + height / 2 };
  }

  column(id: string): number {
    return Math.round(this.centre(id).x / COLUMN_WIDTH);
  }
}
