import {
  type Canvas,
  type CanvasNode,
  collectStoryboardShots,
  findOutdated,
  findUnused,
  followLinks,
  isAiNodeType,
  nodeDisplayLabel,
  targetsOf,
  targetsOfShot,
} from '../../common/canvas';
import { textOf } from '../../common/json';

const MOST_NOTES = 300;

/**
 * A canvas shot by shot, a line for each node with its id, state and medium: a tenth of the file, for agents that would
 * else read all of it to find one node or one medium.
 */
export function outlineCanvas(canvas: Canvas): string {
  const { nodes, edges } = canvas;
  const outdated = findOutdated(canvas);
  const unused = findUnused(canvas);
  const left = new Map(nodes.map((node) => [node.id, node]));
  const take = (ids: Iterable<string>) =>
    [...ids].flatMap((id) => {
      const node = left.get(id);
      left.delete(id);
      return node ? `  - ${describeNode(node, stateOf(node))}` : [];
    });
  const stateOf = ({ id, data }: CanvasNode) => {
    if (unused.has(id)) return 'unused';
    return outdated.has(id) ? 'outdated' : textOf(data.status) || 'idle';
  };

  const targets = targetsOf(edges);
  const boards = nodes.filter(({ type }) => type === 'storyboard');
  for (const { id } of boards) left.delete(id);
  const shots = boards.flatMap((board) => [
    `storyboard ${board.id} (${nodeDisplayLabel(board)})`,
    ...collectStoryboardShots(board).flatMap(({ id, duration, description, scene, dialogue }) => {
      const own = followLinks(targetsOfShot(edges, board.id, id), targets);
      return [
        `- ${id}, ${duration}s: ${[description || scene, dialogue && `“${dialogue}”`].filter(Boolean).join(' ')}`,
        ...take(own),
      ];
    }),
  ]);
  const others = take([...left.keys()]);
  return [...shots, ...(others.length > 0 ? ['Of no single shot:', ...others] : [])].join('\n');
}

function describeNode(node: CanvasNode, state: string): string {
  const { id, type, data } = node;
  const name = `${type} ${id} (${nodeDisplayLabel(node)})`;
  if (!isAiNodeType(type)) {
    const notes = textOf(data.content)?.replace(/\s+/g, ' ').slice(0, MOST_NOTES);
    return notes ? `${name}: ${notes}` : name;
  }
  const medium = textOf(data.resultVideoUrl) || textOf(data.resultAudioPath) || textOf(data.resultImageUrl);
  const seconds =
    typeof data.resultDuration === 'number' && `${Math.round(data.resultDuration * 100) / 100}s`;
  return `${name}: ${[state, medium, medium && seconds].filter(Boolean).join(', ')}`;
}
