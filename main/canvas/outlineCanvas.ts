import {
  type Canvas,
  type CanvasNode,
  collectStoryboardShots,
  isAiNodeType,
  madeMediumOf,
  nodeDisplayLabel,
  nodesOfShots,
  readMediaState,
  tellState,
} from '../../common/canvas';
import { textOf } from '../../common/json';
import { isGraphic } from '../../common/storyboard';
import { cutWithMark } from '../../common/text';

const MOST_NOTES = 4000;

/**
 * A canvas shot by shot, a line for each node with its id, state and medium: a tenth of the file, for agents that would
 * else read all of it to find one node or one medium. Who changes nodes also needs their prompts.
 */
export function outlineCanvas(canvas: Canvas, { withPrompts = false } = {}): string {
  const { nodes, edges } = canvas;
  const media = readMediaState(canvas);
  const left = new Map(nodes.map((node) => [node.id, node]));
  const take = (ids: Iterable<string>) =>
    [...ids].flatMap((id) => {
      const node = left.get(id);
      left.delete(id);
      if (!node) return [];
      const field = node.type === 'aiMusic' ? 'caption' : 'prompt';
      const words = withPrompts && isAiNodeType(node.type) ? oneLine(node.data[field]) : undefined;
      // The line of a shot stands there already.
      const isNew = words && !lines.has(words);
      return [
        `  - ${describeNode(node, tellState(node, media))}`,
        ...(isNew ? [`    ${field}: ${words}`] : []),
      ];
    });

  const nodesOfShot = nodesOfShots(edges);
  const boards = nodes.filter(({ type }) => type === 'storyboard');
  const lines = new Set(boards.flatMap(collectStoryboardShots).map(({ dialogue }) => dialogue.trim()));
  for (const { id } of boards) left.delete(id);
  const shots = boards.flatMap((board) => [
    `storyboard ${board.id} (${nodeDisplayLabel(board)})`,
    ...collectStoryboardShots(board).flatMap(
      ({ id, shotType, duration, description, scene, dialogue }, at) => [
        `${at + 1}. ${id}, ${duration}s${isGraphic(shotType) ? ', Graphic' : ''}: ${[description || scene, dialogue && `“${dialogue}”`].filter(Boolean).join(' ')}`,
        ...take(nodesOfShot(board.id, id)),
      ],
    ),
  ]);
  const others = take([...left.keys()]);
  return [...shots, ...(others.length > 0 ? ['Of no single shot:', ...others] : [])].join('\n');
}

function oneLine(words: unknown): string | undefined {
  return textOf(words)?.replace(/\s+/g, ' ').trim();
}

function describeNode(node: CanvasNode, state: string): string {
  const { id, type, data } = node;
  const name = `${type} ${id} (${nodeDisplayLabel(node)})`;
  if (!isAiNodeType(type)) {
    const urls = [data.imageUrl, data.videoUrl, data.audioUrl].flatMap((url) => textOf(url) || []);
    // A picture may also stand there itself. Notes keep their lines and tabs: tables have empty cells.
    const notes =
      urls.find((url) => !url.startsWith('data:')) ??
      cutWithMark(textOf(data.content)?.trim() ?? '', MOST_NOTES);
    return notes ? `${name}: ${notes}` : name;
  }
  const medium = madeMediumOf(node);
  const seconds =
    typeof data.resultDuration === 'number' && `${Math.round(data.resultDuration * 100) / 100}s`;
  return `${name}: ${[state, medium, medium && seconds].filter(Boolean).join(', ')}`;
}
