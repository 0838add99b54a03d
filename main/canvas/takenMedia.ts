import {
  type CanvasEnvelope,
  collectCanvasEdges,
  collectCanvasNodes,
  type GraphNode,
  indexById,
  isAiNodeType,
  nodeHasResult,
  nodeResult,
  OUTCOME_FIELDS,
  spokenWords,
  TEXT_FIELDS,
} from '../../common/canvas';
import { isPlainObject, textOf } from '../../common/json';
import { groupBy, mapInPieces } from '../../common/lists';
import { fingerprintOf } from '../../platform/files';
import { resolveAssetUrlToPath } from '../projects';
import { readTakenMedia, type TakenMedium, writeTakenMedia } from './TakenMediaFile';

/** The media that a rebuilt canvas has lost, by its path. They are paid for, and the canvas may come in parts. */
const taken = new Map<string, readonly TakenMedium[]>();

/** Says of each node that makes a medium what this is to be. A speaker has no words of his own, but those of his voice. */
function readKeys({ nodes, edges }: CanvasEnvelope): (node: GraphNode) => string | undefined {
  const byId = indexById(collectCanvasNodes(nodes));
  const links = groupBy(collectCanvasEdges(edges), ({ target }) => target);
  const wordsOf = (node: GraphNode) => {
    const others = TEXT_FIELDS.filter((field) => field !== 'prompt' && field !== 'text');
    const words = [spokenWords(node)[1], ...others.map((field) => textOf(node.data?.[field]) ?? '')];
    return words.map((text) => text.trim()).filter(Boolean);
  };
  return (node) => {
    const { id, type } = node;
    if (!isAiNodeType(type) || type === 'aiText') return undefined;
    const own = wordsOf(node);
    if (own.length > 0) return JSON.stringify([type, own]);
    const sources = (links.get(id) ?? []).flatMap(({ source }) => byId.get(source) ?? []);
    const made = sources.flatMap((source) => (isAiNodeType(source.type) ? wordsOf(source) : []));
    return made.length > 0 ? JSON.stringify([type, [], made.sort()]) : undefined;
  };
}

const addressOf = ({ type, data = {} }: GraphNode) => nodeResult(type, data);

/** Tells the medium of a node from the next one in its place; nothing when it is gone. */
async function printOf(node: GraphNode): Promise<string | undefined> {
  return resolveAssetUrlToPath(String(addressOf(node)))
    .then(fingerprintOf)
    .catch(() => undefined);
}

export interface ReturnedMedia {
  /** What new nodes take, by id. */
  found: ReadonlyMap<string, Record<string, unknown>>;
  /** Once the canvas is written: each medium is given once. */
  keep(): void;
}

/**
 * Media that "replace" took off a canvas, for new nodes of their kind with the same words. They come with what their old
 * nodes remembered, so that any other change shows. `before` is given when the canvas is replaced now. `isHalfBuilt` is
 * asked once, after a start of the program: only then has it ended in the middle of such work.
 */
export async function findTakenMedia(
  path: string,
  after: CanvasEnvelope,
  {
    added,
    before,
    isHalfBuilt,
  }: { added: readonly unknown[]; before?: CanvasEnvelope; isHalfBuilt(): Promise<boolean> },
): Promise<ReturnedMedia> {
  const known = taken.get(path) ?? (await readTakenMedia(path, isHalfBuilt));
  taken.set(path, known);
  const nodes = collectCanvasNodes(after.nodes);
  const gone = await listMedia(before);
  // Before they are off the canvas: nobody else would know of them when the program ends now.
  if (gone.length > 0) await writeTakenMedia(path, [...known, ...gone]);
  const shown = new Set(nodes.map(addressOf));
  const isOff = ({ node }: TakenMedium) => !shown.has(addressOf(node));
  const left = [...(await keepWhole(known.filter(isOff))), ...gone.filter(isOff)];
  const byKey = groupBy(left, ({ key }) => key);
  const given = new Set<TakenMedium>();
  const found = new Map<string, Record<string, unknown>>();
  const keyNow = readKeys(after);
  const isNew = new Set(added.flatMap((node) => (isPlainObject(node) ? node.id : [])));
  for (const node of left.length > 0 ? nodes : []) {
    if (!isNew.has(node.id) || nodeHasResult(node.type, node.data ?? {})) continue;
    const key = keyNow(node);
    const alike = (key && byKey.get(key)) || [];
    const old = alike.find((medium) => medium.node.id === node.id) ?? alike[0];
    if (!old) continue;
    alike.splice(alike.indexOf(old), 1);
    given.add(old);
    const { data = {} } = old.node;
    const outcome = Object.entries(data).filter(([field]) => OUTCOME_FIELDS.has(field));
    // One that was being made anew has lost its order with its node.
    found.set(node.id, { ...Object.fromEntries(outcome), status: data.status === 'idle' ? 'idle' : 'done' });
  }
  const rest = left.filter((medium) => !given.has(medium));
  return { found, keep: () => void taken.set(path, rest) };
}

async function listMedia(canvas: CanvasEnvelope | undefined): Promise<TakenMedium[]> {
  const readKey = canvas && readKeys(canvas);
  const media = await mapInPieces(collectCanvasNodes(canvas?.nodes), async (node) => {
    const key = nodeHasResult(node.type, node.data ?? {}) && readKey?.(node);
    const print = key ? await printOf(node) : undefined;
    return key && print ? [{ key, node, print }] : [];
  });
  return media.flat();
}

/** Without those whose files were deleted since, or hold another medium. */
async function keepWhole(media: readonly TakenMedium[]): Promise<TakenMedium[]> {
  const prints = await mapInPieces(media, ({ node }) => printOf(node));
  return media.filter(({ print }, at) => print === prints[at]);
}
