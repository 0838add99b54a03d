/*
 * Refines a layout whose columns already stand: nodes move up or down, never sideways.
 * `storyboardShotLanes` reads only nodes and links, while the other steps change the shared draft,
 * and each starts from the places that the one before has left. The order matters: the bands take
 * over the order within a column from the sorting by sources, and the films are aligned last, with
 * a `skipped` test by which the caller can keep nodes of a band in place.
 */
import { groupBy } from '../../lists';
import type { CanvasNode } from '../CanvasDocument';
import { nodesOfShots } from '../canvasGraph';
import { shotsInOrder } from '../nodes/addNodes';
import type { LayoutDraft } from './draft';
import { connectedComponents, type Link, linksBetween } from './layeredLayout';
import { LAYOUT_GAP, STACK_GAP } from './simpleLayouts';

/** What descends from one shot of a storyboard. */
export interface ShotLane {
  storyboardId: string;
  /** The shot's place among the others. */
  order: number;
}

/** The lanes in which each node lies: what was made from two shots lies in both. */
export function storyboardShotLanes(
  nodes: readonly CanvasNode[],
  edges: readonly Link[],
): Map<string, Set<ShotLane>> {
  // Every node gets an entry, even if it lies in no lane, so the map also serves as the set of
  // known ids for `linksBetween`.
  const lanes = new Map<string, Set<ShotLane>>(nodes.map(({ id }) => [id, new Set()]));
  const nodesOfShot = nodesOfShots(linksBetween(lanes, edges));
  for (const storyboard of nodes) {
    for (const [order, shot] of shotsInOrder(storyboard).entries()) {
      if (!shot.id) continue;
      // One object for all nodes of the shot: `arrangeShotLanes` groups by the object itself, so
      // equal copies would fall into separate bands.
      const lane = { storyboardId: storyboard.id, order };
      for (const id of nodesOfShot(storyboard.id, shot.id)) lanes.get(id)?.add(lane);
    }
  }
  return lanes;
}

/** The number of the part of the canvas that each node hangs in. */
function componentNumbers(draft: LayoutDraft, edges: readonly Link[]): Map<string, number> {
  // Counts all nodes, not only the placed ones, so parts that are linked through members of a
  // collapsed group still count as one.
  const components = connectedComponents([...draft.nodes.keys()], edges);
  return new Map(components.flatMap((ids, index) => ids.map((id) => [id, index])));
}

/** Nodes of one column follow the order of what they come from, so that links cross less. */
export function orderTargetsBySources(draft: LayoutDraft, edges: readonly Link[]): void {
  const sources = groupBy(linksBetween(draft, edges), ({ target }) => target);
  if (sources.size < 2) return;
  const components = componentNumbers(draft, edges);
  // Worked out before anything moves, so that the order in which the columns are handled makes no
  // difference. Sources centred at 100 and 300 give 200.
  const heights = new Map(
    [...sources].map(([target, links]) => {
      const centres = links.map(({ source }) => draft.centre(source).y);
      return [target, centres.reduce((sum, y) => sum + y, 0) / centres.length];
    }),
  );
  // The group belongs to the key because places in different groups count from different corners
  // and cannot be stacked together.
  const columns = groupBy([...sources.keys()], (id) =>
    [components.get(id), draft.column(id), draft.nodes.get(id)?.parentId].join(),
  );
  for (const ids of columns.values()) {
    if (ids.length < 2) continue;
    let y = Math.min(...ids.map((id) => draft.place(id).y));
    const inOrder = ids.toSorted(
      (a, b) => heights.get(a)! - heights.get(b)! || draft.place(a).y - draft.place(b).y,
    );
    for (const id of inOrder) {
      draft.moveToY(id, y);
      y += draft.size(id).height + STACK_GAP;
    }
  }
}

/** Gives each shot a band of its own, in the order of the shots. */
export function arrangeShotLanes(
  draft: LayoutDraft,
  edges: readonly Link[],
  lanesOf: ReadonlyMap<string, ReadonlySet<ShotLane>>,
): void {
  // What comes from several shots, or from none, belongs to no single band and keeps its place.
  const ids = draft.ids().filter((id) => lanesOf.get(id)?.size === 1);
  const laneOf = (id: string) => [...lanesOf.get(id)!][0]!;
  const components = componentNumbers(draft, edges);
  for (const members of groupBy(ids, (id) => components.get(id)).values()) {
    // The id decides between storyboards at the same height, so that their shots do not mix.
    const lanes = [...groupBy(members, laneOf)].sort(
      ([a], [b]) =>
        draft.centre(a.storyboardId).y - draft.centre(b.storyboardId).y ||
        a.storyboardId.localeCompare(b.storyboardId) ||
        a.order - b.order,
    );
    let top = Math.min(...members.map((id) => draft.corner(id).y));
    for (const [, lane] of lanes) {
      // The sum starts one gap below zero because n nodes have n - 1 gaps between them: two of
      // height 100 take 240.
      const columns = [...groupBy(lane, (id) => draft.column(id)).values()];
      const extentOf = (column: string[]) =>
        column.reduce((sum, id) => sum + draft.size(id).height + LAYOUT_GAP, -LAYOUT_GAP);
      const thickness = Math.max(...columns.map(extentOf));
      for (const column of columns) {
        // Shorter columns are centred in the band: one of 100 in a band of 240 starts 70 below its
        // top.
        let y = top + (thickness - extentOf(column)) / 2;
        for (const id of column.toSorted((a, b) => draft.corner(a).y - draft.corner(b).y)) {
          // Bands are reckoned on the canvas, but the draft stores a member's place from its
          // group, hence the subtraction.
          draft.moveToY(id, y - draft.groupCorner(id).y);
          y += draft.size(id).height + LAYOUT_GAP;
        }
      }
      top += thickness + STACK_GAP;
    }
  }
}

const MEDIA_PAIRS = ['aiImage>aiVideo', 'aiImage>aiVideoUpscale', 'image>aiVideo'];

/** A film lies on one line with the picture that it moves. */
export function alignMediaTargets(
  draft: LayoutDraft,
  edges: readonly Link[],
  skipped: (id: string) => boolean,
): void {
  const sourceOf = new Map<string, string>();
  for (const { source, target } of linksBetween(draft, edges)) {
    const [from, to] = [draft.nodes.get(source), draft.nodes.get(target)];
    // Both must share a group, or `middle` would compare heights counted from different corners.
    const isPair = MEDIA_PAIRS.includes(`${from?.type}>${to?.type}`) && from?.parentId === to?.parentId;
    // The first matching link decides for a film with several pictures.
    if (isPair && !skipped(target) && !sourceOf.has(target)) {
      sourceOf.set(target, source);
    }
  }
  const middle = (id: string) => draft.place(id).y + draft.size(id).height / 2;
  const columns = groupBy([...sourceOf], ([target]) =>
    [draft.column(target), draft.nodes.get(target)?.parentId].join(),
  );
  for (const pairs of columns.values()) {
    let floor = Number.NEGATIVE_INFINITY;
    for (const [target, source] of pairs.toSorted(([, a], [, b]) => middle(a) - middle(b))) {
      const { height } = draft.size(target);
      // With pictures centred at 100 and 200 and films 320 high, the first film lies from -60 to
      // 260. The second would start at 40 but is held at 300, a gap below the first.
      const y = Math.max(middle(source) - height / 2, floor);
      draft.moveToY(target, y);
      floor = y + height + LAYOUT_GAP;
    }
  }
}
