import { isPlainObject, isSame, textOf } from '../../json';
import { groupBy } from '../../lists';
import { MAX_REFERENCE_IMAGES } from '../../visualSpec';
import {
  collectCanvasEdges,
  collectCanvasNodes,
  followLinks,
  type GraphEdge,
  type GraphNode,
  indexById,
  type RawGraph,
  targetsOf,
} from '../canvasGraph';
import { pictureOf } from '../nodes/inputs';
import { isAiNodeType, isMadeByRun, isSetBack, nodeHasResult } from '../nodes/kinds';
import { normalizeNodeData } from '../nodes/normalizeNodeData';
import { orderOfMaking } from '../nodes/orderOfMaking';
import { splitPrompt } from '../nodes/promptPictures';
import { type Plan, partsWithin, readPlan } from '../nodes/readPlan';
import { findUnused } from './unused';

/**
 * What an order took from the canvas. The node keeps it with the medium ("madeFrom"; "orderedFrom" until that is there),
 * so that a later change is seen, whoever makes it.
 */
export interface MadeFrom extends Partial<Pick<Plan, 'parts' | 'settings'>> {
  words?: string;
  voice?: string;
  seconds?: number;
  /** Width and height. */
  size?: string;
  /**
   * Addresses of pictures, films and voices, each with the job that made it: a medium that is made again keeps its address. A
   * linked node that had no picture yet stands here by its id.
   */
  pictures?: string[];
}

/** Nothing for kinds that make no medium. */
export function sourcesOf(nodeId: string, canvas: RawGraph): MadeFrom | undefined {
  const graph = readGraph(canvas);
  const node = graph.byId.get(nodeId);
  return node && sourcesIn(graph, node).from;
}

/**
 * The nodes whose medium is older than the words or pictures it was made from, or than a picture that is to be made
 * again itself. Of media from before nodes kept this, nobody can tell: they count as up to date. What no film uses is
 * left as it is.
 */
export function findOutdated(canvas: RawGraph): ReadonlySet<string> {
  const graph = readGraph(canvas);
  const sources = new Map([...graph.byId.values()].map((node) => [node.id, sourcesIn(graph, node)]));
  const makersOf = (id: string) => sources.get(id)!.makers.map(({ node }) => node.id);
  const { closing } = orderOfMaking(sources.keys(), makersOf);
  const changed: string[] = [];
  const uses: GraphEdge[] = [];
  for (const [id, { from, makers }] of sources) {
    const { type, data = {} } = graph.byId.get(id)!;
    if (!isPlainObject(data.madeFrom) || !nodeHasResult(type, data) || data.status === 'generating') continue;
    const closers = makers.filter(({ node }) => closing.get(id)?.has(node.id));
    const old = withoutMakers(data.madeFrom, closers);
    if (from && hasChanged(type, old, withoutMakers(from, closers))) changed.push(id);
    // What was linked later has no part in it.
    const taken = makers.filter((maker) => hasTaken(old, maker));
    uses.push(...taken.map((maker) => ({ source: maker.node.id, target: id })));
  }
  const outdated = followLinks(changed, targetsOf(uses));
  const unused = findUnused(canvas);
  // In the order of the canvas.
  return new Set([...graph.byId.keys()].filter((id) => outdated.has(id) && !unused.has(id)));
}

function withoutMakers(from: MadeFrom, makers: readonly Maker[]): MadeFrom {
  if (makers.length === 0) return from;
  const names = new Set(makers.flatMap(({ url, node }) => [url, `#${node.id}`]));
  return { ...from, pictures: from.pictures?.filter((picture) => !names.has(addressOf(picture))) };
}

/** The kinds whose words are only heard. */
const SPOKEN: readonly (string | undefined)[] = ['aiAudio', 'aiVoiceClone', 'aiMultiDialogue'];
/** "He", "she" and "it" are one sound in Chinese. */
const soundOf = (words: string) => words.replace(/[她它]/g, '他');

/**
 * After an agent's edit: the media that were set back because of it, and would come out as they are, each with its status.
 * So it is when the user has changed his mind before anything was made, and with voices that only read otherwise.
 */
export function findSameMedia(before: RawGraph, after: RawGraph): ReadonlyMap<string, { status: unknown }> {
  const [old, now] = [readGraph(before), readGraph(after)];
  const found = new Map<string, { status: unknown }>();
  for (const node of now.byId.values()) {
    const { id, type, data = {} } = node;
    const was = data.status === 'idle' && nodeHasResult(type, data) ? old.byId.get(id) : undefined;
    if (!was?.data) continue;
    const [from, to] = [sourcesIn(old, was).from, sourcesIn(now, node).from];
    // Who changes nothing wants it made again.
    if (!from || !to || isSame(from, to)) continue;
    const { status = 'done' } = was.data;
    const made = isPlainObject(data.madeFrom) ? data.madeFrom : status !== 'idle' && from;
    const isAlike = SPOKEN.includes(type) ? made && !hasChanged(type, made, to) : isSame(made, to);
    if (isAlike) found.set(id, { status: status === 'idle' ? 'done' : status });
  }
  return found;
}

function hasChanged(type: string | undefined, old: MadeFrom, now: MadeFrom): boolean {
  const told = SPOKEN.includes(type) ? soundOf : String;
  // An agent may have brought the words for one order itself.
  if (now.words && old.words !== undefined && told(now.words) !== told(old.words)) return true;
  if (now.voice && old.voice && now.voice !== old.voice) return true;
  if (now.size && old.size && now.size !== old.size) return true;
  // One that is too long is cut.
  if (now.seconds && old.seconds && now.seconds > old.seconds) return true;
  if (now.parts && old.parts && !isSame(partsWithin(old.parts, now.seconds), now.parts)) return true;
  if (haveChanged(old.settings, now.settings)) return true;
  const [before = [], today = []] = [old.pictures, now.pictures];
  // A picture stays the same when the node that made it is gone.
  const isThere = (picture: string) => today.includes(picture) || today.includes(addressOf(picture));
  // A picture that was only taken away or added makes no other medium wrong.
  return today.length >= before.length && !before.every(isThere);
}

/** Without the job that made it. */
const addressOf = (picture: string) => picture.replace(/(?<=.)#[^#]*$/, '');

/** Whether a medium was made from what another node makes. */
export const hasTaken = ({ pictures = [] }: MadeFrom, { url }: Maker) =>
  pictures.some((picture) => addressOf(picture) === url);

/** One that is not known of both times tells nothing. */
function haveChanged(old: MadeFrom['settings'] = {}, now: MadeFrom['settings'] = {}): boolean {
  return Object.keys(now).some(
    (name) => now[name] !== undefined && old[name] !== undefined && !isSame(now[name], old[name]),
  );
}

export interface ReadGraph {
  byId: Map<string, GraphNode>;
  /** By the address of what they have made. */
  makers: Map<string, GraphNode>;
  /** Those that lead to each node. */
  links: Map<string, GraphEdge[]>;
}

/** A node that makes what another takes, by the name that this has in `MadeFrom`. */
export interface Maker {
  url: string;
  node: GraphNode;
}

export function readGraph({ nodes, edges }: RawGraph): ReadGraph {
  const byId = indexById(collectCanvasNodes(nodes));
  const makers = new Map<string, GraphNode>();
  for (const node of byId.values()) {
    const { resultImageUrl, resultAudioPath, resultVideoUrl } = (isAiNodeType(node.type) && node.data) || {};
    const url = (textOf(resultImageUrl) || textOf(resultAudioPath) || textOf(resultVideoUrl))?.trim();
    if (url) makers.set(url, node);
  }
  return { byId, makers, links: groupBy(collectCanvasEdges(edges), ({ target }) => target) };
}

export function sourcesIn(
  { byId, makers, links }: ReadGraph,
  { id, type, data = {} }: GraphNode,
): { from?: MadeFrom; makers: Maker[] } {
  if (!isAiNodeType(type)) return { makers: [] };
  const prompt = textOf(data.prompt)?.trim();
  const describe = (urls: unknown[]): string[] =>
    [...new Set(urls.flatMap((url) => textOf(url)?.trim() || []))].map((url) => {
      const job = textOf(makers.get(url)?.data?.madeBy);
      return job ? `${url}#${job}` : url;
    });
  const madeOf = (urls: unknown[]): Maker[] =>
    urls.flatMap((given) => {
      const url = textOf(given)?.trim() ?? '';
      const node = url.startsWith('#') ? byId.get(url.slice(1)) : makers.get(url);
      return node ? { url, node } : [];
    });
  const own = (Array.isArray(data.sourceImageUrls) ? data.sourceImageUrls : []).filter((url) =>
    textOf(url)?.trim(),
  );
  const linked = (links.get(id) ?? []).flatMap(({ source }) => {
    const node = byId.get(source);
    const url = node && pictureOf(node);
    return url === undefined ? [] : url.trim() || `#${source}`;
  });
  switch (type) {
    case 'aiImage': {
      const near = linked.filter((url) => !/^https?:/i.test(url));
      const all = new Set([...own, ...near, ...splitPrompt(prompt ?? '').pictures]);
      // The others do not go along.
      const urls = [...all].slice(0, MAX_REFERENCE_IMAGES);
      const size = textOf(data.size);
      return { from: { words: prompt, size, pictures: describe(urls) }, makers: madeOf(urls) };
    }
    case 'aiVideo': {
      const seconds = Number(data.duration) || undefined;
      const size = data.width && data.height ? `${data.width}x${data.height}` : undefined;
      // It starts from a linked picture when it has none of its own.
      const first = linked.find((url) => !url.startsWith('#')) ?? linked[0];
      const urls = own.length > 0 ? own : [first];
      return { from: { words: prompt, seconds, size, pictures: describe(urls) }, makers: madeOf(urls) };
    }
    case 'digitalHuman': {
      const urls = [data.sourceImageUrl, data.sourceAudioPath];
      return { from: { pictures: describe(urls) }, makers: madeOf(urls) };
    }
    case 'aiVideoUpscale': {
      const urls = [data.sourceVideoUrl];
      return { from: { pictures: describe(urls) }, makers: madeOf(urls) };
    }
    case 'aiAudio':
      return { from: { words: prompt || textOf(data.text)?.trim(), voice: textOf(data.voice) }, makers: [] };
    case 'aiVoiceClone': {
      const urls = [data.sourceAudioPath];
      return { from: { words: prompt, pictures: describe(urls) }, makers: madeOf(urls) };
    }
    case 'aiSfx':
      return { from: { words: prompt, seconds: Number(data.duration) || undefined }, makers: [] };
    case 'aiText':
      return { from: { words: prompt }, makers: [] };
    case 'aiMusic': {
      const words = [data.caption, data.lyrics].flatMap((text) => textOf(text)?.trim() || []);
      const seconds = Number(data.duration) || undefined;
      const { tags, bpm, timesignature, language, negativePrompt } = normalizeNodeData('aiMusic', data);
      const settings = { tags, bpm, timesignature, language, avoid: negativePrompt?.trim() ?? '' };
      return { from: { words: words.join('\n'), seconds, settings }, makers: [] };
    }
    case 'ltxDirector':
    case 'quorvelStudio':
    case 'aiMultiDialogue': {
      const { files, ...plan } = readPlan(type, data);
      return { from: { ...plan, pictures: describe(files) }, makers: madeOf(files) };
    }
    case 'imageReversePrompt':
      return { makers: [] };
  }
}

/** A song without words cannot be ordered: its maker is not done with it. */
export function isWritten(node: GraphNode, graph: ReadGraph): boolean {
  if (node.type === 'aiMusic' && !textOf(node.data?.lyrics)?.trim()) return false;
  return Boolean(sourcesIn(graph, node).from?.words);
}

export interface MediaToMake {
  /** Nodes without a medium. */
  missing: string[];
  /** Nodes whose medium is older than what it was made from, or that somebody has set back. */
  outdated: string[];
}

/**
 * What "Start generating" would make on a canvas. Nodes that nobody has written anything into are no work yet, and those
 * of removed shots none any more.
 */
export function findMediaToMake(canvas: RawGraph): MediaToMake {
  const graph = readGraph(canvas);
  const outdated = findOutdated(canvas);
  const unused = findUnused(canvas);
  const found: MediaToMake = { missing: [], outdated: [] };
  for (const node of graph.byId.values()) {
    const { id, type = '', data = {} } = node;
    if (!isMadeByRun(node) || data.status === 'generating' || unused.has(id)) continue;
    if (outdated.has(id) || isSetBack(node)) found.outdated.push(id);
    else if (!nodeHasResult(type, data) && (type === 'digitalHuman' || isWritten(node, graph))) {
      found.missing.push(id);
    }
  }
  return found;
}
