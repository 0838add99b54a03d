import { isSame } from '../../json';
import { type StoryboardShot, shotFieldText } from '../../storyboard';
import type { NodeWords } from './NodeWords';

/** One text, length or voice that reads otherwise on a canvas than before. */
export interface WordChange {
  nodeId: string;
  /** What the node is called, or the shot by its number. */
  name: string;
  /** Missing when a whole node or shot came or went. */
  field?: string;
  shotId?: string;
  /** Missing for what is new. */
  before?: string;
  /** Missing for what is gone. */
  after?: string;
}

const SHOT_FIELDS = ['scene', 'description', 'dialogue', 'cameraMovement', 'shotType', 'duration'] as const;

/** What a user would call a change, in the order of the canvas. What a node is called is none, and new nodes are not told. */
export function compareWords(before: readonly NodeWords[], after: readonly NodeWords[]): WordChange[] {
  const [old, now] = [before, after].map((nodes) => new Map(nodes.map((node) => [node.id, node])));
  const gone = before.flatMap((node): WordChange[] =>
    now!.has(node.id) ? [] : [{ nodeId: node.id, name: nameOf(node), before: nameOf(node) }],
  );
  const changed = after.flatMap((node) => {
    const known = old!.get(node.id);
    return known ? compareNode(known, node) : [];
  });
  return [...changed, ...gone];
}

const nameOf = ({ id, label }: NodeWords) => String(label || id);

function compareNode(old: NodeWords, now: NodeWords): WordChange[] {
  const fields = new Set([...Object.keys(old), ...Object.keys(now)]);
  return [...fields].flatMap((field): WordChange[] => {
    if (field === 'label' || isSame(old[field], now[field])) return [];
    if (field === 'shots') return compareShots(old, now);
    const [before, after] = [shotFieldText(old[field]), shotFieldText(now[field])];
    return before === after ? [] : [{ nodeId: now.id, name: nameOf(now), field, before, after }];
  });
}

function compareShots(old: NodeWords, now: NodeWords): WordChange[] {
  const shotsOf = ({ shots }: NodeWords) => (Array.isArray(shots) ? (shots as StoryboardShot[]) : []);
  const about = (shot: StoryboardShot) => ({
    nodeId: now.id,
    name: String(shot.shotNumber),
    shotId: shot.id,
  });
  const textOf = ({ description, scene, dialogue }: StoryboardShot) => description || scene || dialogue;
  const [before, after] = [shotsOf(old), shotsOf(now)];
  const changed = after.flatMap((shot): WordChange[] => {
    const known = before.find(({ id }) => id === shot.id);
    if (!known) return [{ ...about(shot), after: textOf(shot) }];
    return SHOT_FIELDS.flatMap((field) =>
      known[field] === shot[field]
        ? []
        : [{ ...about(shot), field, before: String(known[field]), after: String(shot[field]) }],
    );
  });
  const gone = before.filter(({ id }) => after.every((shot) => shot.id !== id));
  return [...changed, ...gone.map((shot) => ({ ...about(shot), before: textOf(shot) }))];
}
