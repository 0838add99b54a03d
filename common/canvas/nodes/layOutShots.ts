import { ownValue, textOf } from '../../json';
import { isGraphic, type StoryboardShot } from '../../storyboard';
import type { CanvasNode } from '../CanvasDocument';
import { collectStoryboardShots, nodesOfShots } from '../canvasGraph';
import { type Canvas, createCanvasEdge } from '../canvasText';
import { refitExpandedGroups } from '../groups/frame';
import type { AgentWords } from '../words/keepUserWords';
import { joinFilmPrompt } from './filmPrompt';
import { sightOf } from './followShots';
import { OUTCOME_FIELDS } from './kinds';
import { estimateNodeHeight, estimateNodeWidth } from './nodeSize';

export interface ShotKey {
  nodeId: string;
  shotId: string;
}

const ROW_GAP = 60;

/**
 * The shots that the user has added and nothing is made for, while the other shots of their storyboard have media. Those
 * that agents have planned may do without: a speaker is seen in many, and a title is none.
 */
export function findBareShots({ nodes, edges }: Canvas, planned: AgentWords | undefined): ShotKey[] {
  if (!planned) return [];
  return nodes.flatMap((board) => {
    const known = ownValue(planned, board.id)?.shots as StoryboardShot[] | undefined;
    const isPlanned = new Set(known?.map(({ id }) => id));
    const shots = collectStoryboardShots(board);
    const own = shots.filter(({ id }) => !isPlanned.has(id));
    if (own.length === 0) return [];
    const media = mediaOfShots(board.id, shots, { nodes, edges });
    const bare = own.filter((shot) => {
      const model = media.has(shot.id) ? undefined : findModel(shots, shot, media);
      return model?.nodes.some((node) => wordsFor(node, shot, ''));
    });
    return bare.map(({ id }) => ({ nodeId: board.id, shotId: id }));
  });
}

/** Gives each of these shots the nodes that the shot beside it has, with words of its own, below all others. */
export function layOutShots(canvas: Canvas, keys: readonly ShotKey[], newId: () => string): Canvas {
  return keys.reduce((current, key) => layOutShot(current, key, newId), canvas);
}

function layOutShot(canvas: Canvas, { nodeId, shotId }: ShotKey, newId: () => string): Canvas {
  const { nodes, edges } = canvas;
  const shots = nodes.filter(({ id }) => id === nodeId).flatMap(collectStoryboardShots);
  const shot = shots.find(({ id }) => id === shotId);
  const media = mediaOfShots(nodeId, shots, canvas);
  const model = shot && !media.has(shotId) ? findModel(shots, shot, media) : undefined;
  if (!shot || !model) return canvas;
  const promptOf = ({ type, data }: CanvasNode) => (type === 'aiImage' ? (textOf(data.prompt) ?? []) : []);
  const [picture = ''] = model.nodes.flatMap(promptOf);
  const others = nodes.filter((node) => !model.nodes.includes(node)).flatMap(promptOf);
  const style = sharedEnding(picture, others);
  const number = freeNumber(model.nodes, shot.shotNumber, nodes);
  const copies = new Map<string, CanvasNode>();
  for (const node of model.nodes) {
    const words = wordsFor(node, shot, style);
    if (words) copies.set(node.id, copyOf(node, newId(), number, words));
  }
  if (copies.size === 0) return canvas;
  const added = placeBelow([...copies.values()], nodes);
  const idOf = (id: string) => copies.get(id)?.id;
  const dropped = new Set(model.nodes.flatMap(({ id }) => (copies.has(id) ? [] : id)));
  const links = edges.flatMap(({ source, target, sourceHandle, targetHandle }) => {
    const to = idOf(target);
    // A picture of somebody, or of a place, is there for all shots.
    if (!to || dropped.has(source)) return [];
    const isRow = source === nodeId && sourceHandle === `shot-${model.shotId}`;
    const handle = isRow ? `shot-${shotId}` : sourceHandle;
    return [createCanvasEdge(idOf(source) ?? source, to, handle ?? undefined, targetHandle ?? undefined)];
  });
  return { nodes: refitExpandedGroups([...nodes, ...added]), edges: [...edges, ...links] };
}

/** What is made for each shot alone, by its id; shots that lead to nothing are missing. */
function mediaOfShots(
  board: string,
  shots: readonly StoryboardShot[],
  { nodes, edges }: Canvas,
): ReadonlyMap<string, CanvasNode[]> {
  const nodesOfShot = nodesOfShots(edges);
  const reached = new Map(shots.map(({ id }) => [id, nodesOfShot(board, id)]));
  const users = new Map<string, number>();
  for (const ids of reached.values()) for (const id of ids) users.set(id, (users.get(id) ?? 0) + 1);
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const own = [...reached].flatMap(([id, ids]): [string, CanvasNode[]][] =>
    ids.size === 0
      ? []
      : [[id, [...ids].flatMap((node) => (users.get(node) === 1 ? (byId.get(node) ?? []) : []))]],
  );
  return new Map(own);
}

/** The nearest shot that has media; where a line is to be spoken, one with a voice. */
function findModel(
  shots: readonly StoryboardShot[],
  shot: StoryboardShot,
  media: ReadonlyMap<string, CanvasNode[]>,
): { shotId: string; nodes: CanvasNode[] } | undefined {
  const at = shots.indexOf(shot);
  const known = shots.flatMap(({ id }, place) => {
    const nodes = media.get(id) ?? [];
    const lacksVoice = shot.dialogue !== '' && !nodes.some(({ type }) => type === 'aiAudio');
    const far = Math.abs(place - at) + (lacksVoice ? shots.length : 0);
    return nodes.length > 0 ? [{ shotId: id, nodes, far }] : [];
  });
  return known.sort((one, other) => one.far - other.far)[0];
}

/** What a node of this kind says in the shot; nothing for one that it does not need. */
function wordsFor({ type, data }: CanvasNode, shot: StoryboardShot, style: string): object | undefined {
  // The film's page draws it.
  const seen = isGraphic(shot.shotType) ? '' : sightOf(shot);
  const line = shot.dialogue.trim();
  switch (type) {
    case 'aiImage':
      return seen ? { prompt: seen + style, sourceImageUrls: [] } : undefined;
    case 'aiVideo': {
      const prompt = joinFilmPrompt([seen, shot.cameraMovement || seen]);
      return seen ? { prompt, duration: shot.duration || data.duration, sourceImageUrls: [] } : undefined;
    }
    case 'aiAudio':
      return line ? { prompt: line, text: '' } : undefined;
    case 'aiVoiceClone':
      return line ? { prompt: line } : undefined;
    case 'digitalHuman':
      return line ? {} : undefined;
    default:
      return undefined;
  }
}

/** What a picture says at its end like most others, such as the style of the film. */
function sharedEnding(prompt: string, others: readonly string[]): string {
  const partsOf = (text: string) => text.split(/(?=[,;，；。])/).reverse();
  const own = partsOf(prompt);
  const known = others.map(partsOf);
  const isShared = (count: number) =>
    2 * known.filter((parts) => own.slice(0, count).every((part, at) => parts[at] === part)).length >
    known.length;
  // The first part is what is seen.
  let count = own.length - 1;
  while (count > 0 && !isShared(count)) count -= 1;
  return own.slice(0, count).reverse().join('');
}

const labelOf = ({ data }: CanvasNode, number: number) =>
  String(data.label ?? '').replace(/\d+/, (old) => String(number).padStart(old.length, '0'));

/** After a deletion the shots are counted anew, and what was made for them keeps its name. */
function freeNumber(model: CanvasNode[], number: number, nodes: CanvasNode[]): number {
  const taken = new Set(nodes.map(({ data }) => data.label));
  const numbered = model.filter((node) => labelOf(node, 1) !== labelOf(node, 2));
  let free = number;
  while (numbered.some((node) => taken.has(labelOf(node, free)))) free += 1;
  return free;
}

function copyOf(node: CanvasNode, id: string, number: number, words: object): CanvasNode {
  const { type, position, style, sourcePosition, targetPosition, parentId, extent, expandParent, hidden } =
    node;
  const settings = Object.entries(node.data).filter(
    ([field]) => !OUTCOME_FIELDS.has(field) && field !== 'removedShot',
  );
  const place = parentId !== undefined && { parentId, extent, expandParent };
  return {
    ...{ id, type, position, style, sourcePosition, targetPosition, ...place, ...(hidden && { hidden }) },
    data: { ...Object.fromEntries(settings), label: labelOf(node, number), ...words, status: 'idle' },
  };
}

function placeBelow(added: CanvasNode[], nodes: readonly CanvasNode[]): CanvasNode[] {
  const left = Math.min(...added.map(({ position }) => position.x));
  const right = Math.max(...added.map((node) => node.position.x + estimateNodeWidth(node)));
  const parents = new Set(added.map(({ parentId }) => parentId));
  const column = nodes.filter(
    (node) =>
      parents.has(node.parentId) &&
      node.position.x < right &&
      node.position.x + estimateNodeWidth(node) > left,
  );
  const bottom = Math.max(...column.map((node) => node.position.y + estimateNodeHeight(node)));
  const down = bottom + ROW_GAP - Math.min(...added.map(({ position }) => position.y));
  return added.map((node) => ({ ...node, position: { x: node.position.x, y: node.position.y + down } }));
}
