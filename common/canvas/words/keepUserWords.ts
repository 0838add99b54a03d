import { isPlainObject, isSame, ownValue } from '../../json';
import type { StoryboardShot } from '../../storyboard';
import { mergeFields } from '../merge/mergeValues';
import { compareWords, type WordChange } from './compareWords';
import { type NodeWords, readWords, TEXT_FIELDS, wordsOfNode } from './NodeWords';
import { inOrder } from './shotOrder';

type Item = Record<string, unknown>;

/** What agents have last written on a canvas, by node. What differs by now was changed by the user. */
export type AgentWords = Readonly<Record<string, NodeWords>>;

/**
 * The nodes that an agent wants written, with the words that the user has changed since agents last wrote them, and what
 * the agent would have put in their place. Nodes that `replaced` names are the agent's: the user has asked for that.
 */
export function keepUserWords(
  known: AgentWords,
  before: readonly unknown[],
  after: readonly unknown[],
  replaced: readonly string[] = [],
): { nodes: unknown[]; kept: WordChange[] } {
  const stored = byId(before);
  const kept: WordChange[] = [];
  const nodes = after.map((node) => {
    const now = isPlainObject(node) ? stored.get(node.id) : undefined;
    if (!isPlainObject(node) || !now || now.type !== node.type || isSame(now.data, node.data)) return node;
    const [mine, theirs] = [wordsOf(now), wordsOf(node)];
    if (replaced.includes(mine.id)) return node;
    const merged = mergeFields(baseOf(known, mine), mine, theirs) as NodeWords;
    const fields = Object.keys({ ...merged, ...theirs }).filter((key) => !isSame(merged[key], theirs[key]));
    if (fields.length === 0) return node;
    if (fields.includes('shots')) merged.shots = inOrder(merged.shots as StoryboardShot[]);
    kept.push(...compareWords([theirs], [merged]));
    const data = { ...dataOf(node), ...Object.fromEntries(fields.map((key) => [key, merged[key]])) };
    // What was set back to be made from new words has its medium already.
    if (isSame(merged, mine) && data.status === 'idle') data.status = dataOf(now).status;
    return { ...node, data };
  });
  return { nodes, kept };
}

/** After a write of an agent: what it has changed itself, and of all else what agents wrote before. */
export function rememberWords(
  known: AgentWords | undefined,
  before: readonly unknown[],
  after: readonly unknown[],
): AgentWords {
  const stored = byId(before);
  const words = after.filter(isPlainObject).flatMap((node): [string, NodeWords][] => {
    const [now, old] = [wordsOf(node), stored.get(node.id)];
    if (!known || !old) return [[now.id, now]];
    const own = ownValue(known, now.id);
    if (isSame(old.data, node.data)) return own ? [[now.id, own]] : [];
    return [[now.id, mergeFields(wordsOf(old), now, own ?? { id: now.id }) as NodeWords]];
  });
  return Object.fromEntries(words);
}

/** What the user has changed since agents last wrote. Nodes that only he has made are no change. */
export function findUserWords(known: AgentWords, nodes: unknown): WordChange[] {
  const now = readWords(nodes);
  const base = now.flatMap((mine) => (ownValue(known, mine.id) ? [baseOf(known, mine)] : []));
  const left = new Set(now.map(({ id }) => id));
  return compareWords([...base, ...Object.values(known).filter(({ id }) => !left.has(id))], now);
}

/** What no agent has written is the user's; where he has written nothing either, an agent may. */
function baseOf(known: AgentWords, mine: NodeWords): NodeWords {
  const blank = (field: string, value: unknown) =>
    TEXT_FIELDS.includes(field) ? '' : field === 'shots' ? [] : value;
  const fields = Object.entries(mine).map(([field, value]) => [field, blank(field, value)]);
  const base = { ...Object.fromEntries(fields), ...ownValue(known, mine.id) } as NodeWords;
  // Earlier versions also kept lengths that nobody can type.
  if (mine.duration === undefined) delete base.duration;
  return base;
}

const byId = (nodes: readonly unknown[]) =>
  new Map<unknown, Item>(nodes.filter(isPlainObject).map((node) => [node.id, node]));

const dataOf = ({ data }: Item) => (isPlainObject(data) ? data : {});

const wordsOf = (node: Item) =>
  wordsOfNode({ id: String(node.id), type: String(node.type), data: dataOf(node) });
