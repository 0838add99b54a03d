import { isPlainObject, isSame, textOf } from '../../json';
import { MAX_REFERENCE_IMAGES } from '../../visualSpec';
import type { GraphNode, RawGraph } from '../canvasGraph';
import { pictureOf, speechOf, voiceOf } from '../nodes/inputs';
import { isAiNodeType, makesFilms, nodeHasResult } from '../nodes/kinds';
import { normalizeNodeData } from '../nodes/normalizeNodeData';
import { nodeVideoUrl } from '../nodes/readNodes';
import { type Plan, partsWithin, readPlan } from '../nodes/readPlan';
import { lookInto, type MediaGraph, readGraph } from './MediaGraph';
import { findReferences } from './references';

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
  const graph = lookInto(canvas);
  const node = graph.nodeOf(nodeId);
  return node && sourcesIn(graph, node).from;
}

/** The same for who asks for many nodes: the whole canvas is read, once, with the first of them. */
export function readSources(canvas: RawGraph): (nodeId: string) => MadeFrom | undefined {
  let graph: MediaGraph | undefined;
  return (nodeId) => {
    graph ??= readGraph(canvas);
    const node = graph.nodeOf(nodeId);
    return node && sourcesIn(graph, node).from;
  };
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
  for (const node of now.nodes) {
    const { id, type, data = {} } = node;
    const was = data.status === 'idle' && nodeHasResult(type, data) ? old.nodeOf(id) : undefined;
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

export function hasChanged(type: string | undefined, old: MadeFrom, now: MadeFrom): boolean {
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
export const addressOf = (picture: string) => picture.replace(/(?<=.)#[^#]*$/, '');

/** Whether a medium was made from what another node makes. */
export const hasTaken = ({ pictures = [] }: MadeFrom, { url }: Maker) =>
  pictures.some((picture) => addressOf(picture) === url);

/** One that is not known of both times tells nothing. */
function haveChanged(old: MadeFrom['settings'] = {}, now: MadeFrom['settings'] = {}): boolean {
  return Object.keys(now).some(
    (name) => now[name] !== undefined && old[name] !== undefined && !isSame(now[name], old[name]),
  );
}

/** A node that makes what another takes, by the name that this has in `MadeFrom`. */
export interface Maker {
  url: string;
  node: GraphNode;
}

const NONE: readonly never[] = [];

/** What is known of a medium before it is made. */
export interface Sources {
  /** Nothing for kinds that make no medium. */
  from?: MadeFrom;
  /** The nodes whose media decide whether this one's can stay. */
  makers: readonly Maker[];
  /** Whether somebody has said what it should show or say. */
  isWritten: boolean;
  /** What it cannot be made without: addresses, or the nodes that will bring it. Missing stands for nothing at all. */
  needs: readonly (string | GraphNode | undefined)[];
}
const NOTHING: Sources = { makers: NONE, isWritten: false, needs: NONE };

export function sourcesIn(graph: MediaGraph, node: GraphNode): Sources {
  const { id, type, data = {} } = node;
  if (!isAiNodeType(type)) return NOTHING;
  const prompt = textOf(data.prompt)?.trim();
  switch (type) {
    case 'aiImage': {
      // The others do not go along.
      const references = findReferences(node, graph).slice(0, MAX_REFERENCE_IMAGES);
      const urls = references.map(({ url, nodeId }) => url ?? `#${nodeId}`);
      return written(
        graph,
        { words: prompt, size: textOf(data.size), pictures: describe(graph, urls) },
        urls,
      );
    }
    case 'aiVideo': {
      const seconds = Number(data.duration) || undefined;
      const size = frameOf(data);
      const own = (Array.isArray(data.sourceImageUrls) ? data.sourceImageUrls : []).filter((url) =>
        textOf(url)?.trim(),
      );
      const linked = graph.linkedTo(id).flatMap((source) => {
        const url = pictureOf(source);
        return url === undefined ? [] : url.trim() || `#${source.id}`;
      });
      // It starts from a linked picture when it has none of its own.
      const first = linked.find((url) => !url.startsWith('#')) ?? linked[0];
      const urls = own.length > 0 ? own : [first];
      return written(graph, { words: prompt, seconds, size, pictures: describe(graph, urls) }, urls);
    }
    case 'digitalHuman': {
      const from = {
        size: frameOf(data),
        pictures: describe(graph, [data.sourceImageUrl, data.sourceAudioPath]),
      };
      const picture = given(graph, id, data.sourceImageUrl, pictureOf);
      return madeOf(graph, [picture, given(graph, id, data.sourceAudioPath, speechOf)], from);
    }
    case 'aiVideoUpscale': {
      const from = { pictures: describe(graph, [data.sourceVideoUrl]) };
      return madeOf(graph, [given(graph, id, data.sourceVideoUrl, filmOf)], from);
    }
    case 'aiVoiceClone': {
      const from = { words: prompt, pictures: describe(graph, [data.sourceAudioPath]) };
      const follows = data.audioSource === 'connected';
      const recording = given(graph, id, data.sourceAudioPath, follows ? voiceOf : () => undefined);
      return madeOf(graph, [recording], from, Boolean(prompt));
    }
    case 'aiAudio':
      return written(graph, { words: prompt || textOf(data.text)?.trim(), voice: textOf(data.voice) });
    case 'aiSfx':
      return written(graph, { words: prompt, seconds: Number(data.duration) || undefined });
    case 'aiText':
      return written(graph, { words: prompt });
    case 'aiMusic': {
      const words = [data.caption, data.lyrics].flatMap((text) => textOf(text)?.trim() || []);
      const seconds = Number(data.duration) || undefined;
      const { tags, bpm, timesignature, language, negativePrompt } = normalizeNodeData('aiMusic', data);
      const settings = { tags, bpm, timesignature, language, avoid: negativePrompt?.trim() ?? '' };
      const from = { words: words.join('\n'), seconds, settings };
      // A song without words cannot be ordered: its maker is not done with it.
      return { ...written(graph, from), isWritten: Boolean(textOf(data.lyrics)?.trim()) };
    }
    case 'ltxDirector':
    case 'quorvelStudio':
    case 'aiMultiDialogue': {
      const { files, ...plan } = readPlan(type, data);
      const isBegun = Boolean(plan.words || files.length > 0 || plan.parts?.length);
      return { ...written(graph, { ...plan, pictures: describe(graph, files) }, files), isWritten: isBegun };
    }
    case 'imageReversePrompt':
      return { makers: [], isWritten: true, needs: [textOf(data.sourceImageUrl)?.trim() || undefined] };
  }
}

const frameOf = ({ width, height }: Record<string, unknown>) =>
  width && height ? `${width}x${height}` : undefined;

/** Of a medium that begins with words. */
const written = (graph: MediaGraph, from: MadeFrom, urls: readonly unknown[] = NONE): Sources => ({
  from,
  makers: makersOf(graph, urls),
  isWritten: Boolean(from.words),
  needs: NONE,
});

/** Of a medium that works on others. */
function madeOf(graph: MediaGraph, needs: Sources['needs'], from: MadeFrom, isWritten = true): Sources {
  const urls = needs.flatMap((need) => (typeof need === 'object' ? `#${need.id}` : (need ?? [])));
  return { from, makers: makersOf(graph, urls), isWritten, needs };
}

/** Each address once, with the job that made it. */
function describe(graph: MediaGraph, urls: readonly unknown[]): string[] {
  return [...new Set(urls.flatMap((url) => textOf(url)?.trim() || []))].map((url) => {
    const job = textOf(graph.makerOf(url)?.data?.madeBy);
    return job ? `${url}#${job}` : url;
  });
}

function makersOf(graph: MediaGraph, urls: readonly unknown[]): Maker[] {
  return urls.flatMap((given) => {
    const url = textOf(given)?.trim() ?? '';
    const node = url.startsWith('#') ? graph.nodeOf(url.slice(1)) : graph.makerOf(url);
    return node ? { url, node } : [];
  });
}

/** What a node names itself, else what a link brings or will bring. */
function given(
  graph: MediaGraph,
  nodeId: string,
  address: unknown,
  mediumOf: (node: GraphNode) => string | undefined,
): string | GraphNode | undefined {
  const own = textOf(address)?.trim();
  if (own) return own;
  const source = graph.linkedTo(nodeId).find((node) => mediumOf(node) !== undefined);
  return (source && mediumOf(source)?.trim()) || source;
}

/** The film that a node shows or makes; nothing for a node of another kind. */
const filmOf = ({ type = '', data = {} }: GraphNode) =>
  type === 'video' || makesFilms(type) ? nodeVideoUrl({ type, data }) : undefined;
