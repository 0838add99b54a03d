import { type Canvas, type CanvasNode, followLines, patchNodes, spokenWords } from '../../../common/canvas';

interface Typing {
  /** As a storyboard and all voices were before the first letter. */
  first: Canvas;
  /** As the last one has left them. */
  last: readonly CanvasNode[];
  /** The voices that were changed for it. */
  followed: ReadonlySet<string>;
}
let typing: Typing | undefined;

/**
 * The nodes with the changed lines of a storyboard in those voices that speak several. While a line is typed, soon too
 * little is left of it to be found there: it is looked for as it was at first.
 */
export function followTyping(before: Canvas, board: CanvasNode, nodes: CanvasNode[]): CanvasNode[] {
  const isOn = typing?.last.length === before.nodes.length && typing.last.every(isAsIn(before.nodes));
  const { first, followed } = typing && isOn ? typing : { first: before, followed: new Set() };
  const now = first.nodes.map((node) => (node.id === board.id ? board : node));
  const { found } = followLines(first, { nodes: now, edges: first.edges });
  const patches = new Map(found);
  for (const voice of first.nodes) {
    const [field, words] = spokenWords(voice);
    // Whoever takes a line back has what he had.
    if (followed.has(voice.id) && !found.has(voice.id)) patches.set(voice.id, { [field]: words });
  }
  const after = patchNodes(nodes, patches);
  const involved = new Set(first.nodes.map(({ id }) => id));
  typing = { first, last: after.filter(({ id }) => involved.has(id)), followed: new Set(patches.keys()) };
  return after;
}

const isAsIn = (nodes: readonly CanvasNode[]) => (one: CanvasNode, at: number) => {
  const other = nodes[at]!;
  const saysTheSame = one.data.shots === other.data.shots && spokenWords(one)[1] === spokenWords(other)[1];
  return one.id === other.id && saysTheSame;
};
