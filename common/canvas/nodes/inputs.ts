import { isSame, textOf } from '../../json';
import type { CanvasEdge, CanvasEnvelope, CanvasNode } from '../CanvasDocument';
import { collectCanvasEdges, collectCanvasNodes, type GraphEdge, type GraphNode } from '../canvasGraph';
import type { Canvas } from '../canvasText';
import { mapNodes, patchData } from './boxes';
import { isNodeOf } from './normalizeNodeData';
import { nodeVideoUrl, splitSceneContent } from './readNodes';

// Some nodes work on what others have made. A link from one to the other says so, and the consuming node holds a
// copy of the address: whoever draws or orders it reads that node alone.

/** How long media are, by address: seconds, or the reason why that could not be read. */
export type MediaLengths = ReadonlyMap<string, number | string>;

export interface MediaToMeasure {
  url: string;
  kind: 'audio' | 'video';
}

// In seconds.
const LONGEST_UPSCALE = 60;
const USUAL_TALK = 30;

export interface InputSync {
  lengths: MediaLengths;
  /** The text of a key in the language of the user. */
  translate(key: string): string;
  /** Every node without it. */
  onlyNodeId?: string;
}

/**
 * The nodes with what their links bring them; what was up to date stays the same object. Media whose length a node
 * needs and `lengths` does not know are listed: measure them and call again, with the nodes of that moment.
 */
export function syncNodeInputs(
  { nodes, edges }: Canvas,
  { lengths, translate, onlyNodeId }: InputSync,
): { nodes: CanvasNode[]; toMeasure: MediaToMeasure[] } {
  const sources = linkSources(nodes, onlyNodeId === undefined ? edges : linksTo(edges, onlyNodeId));
  const toMeasure = new Map<string, MediaToMeasure>();
  const lengthOf = (url: string, kind: MediaToMeasure['kind']) => {
    if (!lengths.has(url)) toMeasure.set(url, { url, kind });
    return lengths.get(url);
  };
  const synced = mapNodes(nodes, (node) => {
    if (onlyNodeId !== undefined && node.id !== onlyNodeId) return node;
    const inputs = sources.get(node.id) ?? [];
    if (isNodeOf(node, 'aiVideo')) return patchData(node, videoInputs(node.data, inputs));
    if (isNodeOf(node, 'digitalHuman')) return patchData(node, talkInputs(node.data, inputs, lengthOf));
    if (isNodeOf(node, 'aiVoiceClone')) return patchData(node, voiceInputs(node.data, inputs));
    if (!isNodeOf(node, 'aiVideoUpscale')) return node;
    const upscaled = upscaleInputs(node.data, inputs, lengthOf);
    // Either the key of a text or, from whoever measured it, the text itself.
    const fault = upscaled.durationError;
    return patchData(
      node,
      typeof fault === 'string' ? { ...upscaled, durationError: translate(fault) } : upscaled,
    );
  });
  return { nodes: synced, toMeasure: [...toMeasure.values()] };
}

export interface Input {
  node: CanvasNode;
  handle: string;
}
type Data = Record<string, unknown>;
type LengthOf = (url: string, kind: MediaToMeasure['kind']) => number | string | undefined;

/** The nodes that lead to each node, in the order of the links. */
export function linkSources(nodes: CanvasNode[], edges: CanvasEdge[]): Map<string, Input[]> {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const sources = new Map<string, Input[]>();
  for (const { source, target, targetHandle } of edges) {
    const node = byId.get(source);
    if (!node) continue;
    const input = { node, handle: targetHandle ?? 'target' };
    const known = sources.get(target);
    if (known) known.push(input);
    else sources.set(target, [input]);
  }
  return sources;
}

/** For who asks for a single node, perhaps for thousands one after the other. */
export const linksTo = (edges: CanvasEdge[], nodeId: string) =>
  edges.filter(({ target }) => target === nodeId);

/** A picture to start from; chosen ones and those taken before stay. */
function videoInputs(data: Data, inputs: Input[]): Data {
  const chosen = data.sourceImageUrls as string[];
  if (chosen.some((url) => url.trim())) return {};
  const offered = inputs.map(({ node }) => pictureOf(node)?.trim()).find(Boolean);
  if (offered) return { sourceImageUrls: [offered] };
  return chosen.length > 0 ? { sourceImageUrls: [] } : {};
}

/** What a film is given to start from when it is linked with this node; scenes hold a picture in their text. */
export function filmPictureOf(node: GraphNode): string | undefined {
  return node.type === 'canvasScene' ? splitSceneContent(node.data?.content).imageUrl : pictureOf(node);
}

/**
 * The canvas after an edit, with films that follow their links: a picture that came by a link goes when the link is
 * cut, and gives way when its source shows another one. All others were chosen, and stay.
 */
export function followLinkedPictures(before: Canvas, after: Canvas): Canvas {
  const showsTheSame = (node: CanvasNode, at: number) => {
    const old = before.nodes[at];
    return old?.id === node.id && (old.data === node.data || filmPictureOf(old) === filmPictureOf(node));
  };
  if (after.edges === before.edges && after.nodes.every(showsTheSame)) return after;
  const followed = findFollowed(before, after);
  const nodes = mapNodes(after.nodes, (node) => {
    const patch = followed.get(node.id);
    return patch ? patchData(node, patch) : node;
  });
  return { nodes, edges: after.edges };
}

/** The same for an edit of stored canvases: what its films take, by node. */
export function followPictures(before: CanvasEnvelope, after: CanvasEnvelope): FollowedPictures {
  const read = ({ nodes, edges }: CanvasEnvelope) => ({
    nodes: collectCanvasNodes(nodes),
    edges: collectCanvasEdges(edges),
  });
  return findFollowed(read(before), read(after));
}

interface Graph {
  nodes: readonly GraphNode[];
  edges: readonly Pick<GraphEdge, 'source' | 'target'>[];
}
type FollowedPictures = ReadonlyMap<string, { sourceImageUrls: string[] }>;

function findFollowed(before: Graph, after: Graph): FollowedPictures {
  const was = linkedPictures(before);
  const now = linkedPictures(after);
  const films = new Map<string, Map<string, string | undefined>>();
  for (const [link, { film, url }] of was) {
    const next = now.get(link);
    // A source that shows nothing at the moment is being made, or mended.
    if (!url || (next && (!next.url || next.url === url))) continue;
    films.set(film, (films.get(film) ?? new Map()).set(url, next?.url));
  }
  // Another link may give the same one.
  for (const { film, url } of now.values()) films.get(film)?.delete(url);
  const followed = new Map<string, { sourceImageUrls: string[] }>();
  for (const { id, type, data } of after.nodes) {
    const changed = films.get(id);
    if (!changed?.size || type !== 'aiVideo' || !Array.isArray(data?.sourceImageUrls)) continue;
    const urls = data.sourceImageUrls.filter((url) => typeof url === 'string');
    const sourceImageUrls = urls.flatMap((url) =>
      changed.has(url.trim()) ? (changed.get(url.trim()) ?? []) : url,
    );
    if (!isSame(urls, sourceImageUrls)) followed.set(id, { sourceImageUrls });
  }
  return followed;
}

/** What each link gives its film; "" for nothing. */
function linkedPictures({ nodes, edges }: Graph): Map<string, { film: string; url: string }> {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const toFilms = edges.filter(({ target }) => byId.get(target)?.type === 'aiVideo');
  const urlOf = (source: GraphNode | undefined) => (source && filmPictureOf(source)?.trim()) || '';
  return new Map(
    toFilms.map(({ source, target }) => [
      JSON.stringify([source, target]),
      { film: target, url: urlOf(byId.get(source)) },
    ]),
  );
}

/** The picture that a node shows or has made; nothing for a node of another kind. */
export function pictureOf({ type, data }: GraphNode): string | undefined {
  if (type === 'image') return textOf(data?.imageUrl) ?? '';
  return type === 'aiImage' ? (textOf(data?.resultImageUrl) ?? '') : undefined;
}

const VOICES = ['aiAudio', 'aiSfx', 'aiVoiceClone'];

/** Music is no voice, and a dialogue is one only for somebody who talks, not for one whose voice is taken. */
function soundOf({ type = '', data = {} }: GraphNode, makers: readonly string[]): string | undefined {
  if (type === 'audio') return textOf(data.audioUrl) ?? '';
  return makers.includes(type) ? (textOf(data.resultAudioPath) ?? '') : undefined;
}

/** The voice that a node gives to somebody who talks; nothing for a node of another kind. */
export const speechOf = (node: GraphNode) => soundOf(node, [...VOICES, 'aiMultiDialogue']);
/** The same for a voice that takes it up. */
export const voiceOf = (node: GraphNode) => soundOf(node, VOICES);

function talkInputs(data: Data, inputs: Input[], lengthOf: LengthOf): Data {
  const picture = inputs.map(({ node }) => pictureOf(node)).find((url) => url !== undefined);
  const ownPicture = textOf(data.sourceImageUrl) ?? '';
  const hasLinkedPicture = isConnected(data.imageSource, ownPicture, picture);
  const sourceImageUrl = hasLinkedPicture ? (picture ?? '') : ownPicture;

  const talker = inputs.find(({ node }) => speechOf(node) !== undefined)?.node;
  const sound = talker && speechOf(talker);
  const ownSound = textOf(data.sourceAudioPath) ?? '';
  const connected = isConnected(data.audioSource, ownSound, sound);
  const sourceAudioPath = connected ? (sound ?? '') : sound || ownSound;

  const own = typeof data.duration === 'number' && data.duration > 0 ? data.duration : undefined;
  const made = Number(talker?.data.resultDuration);
  const length = () => {
    if (!sourceAudioPath) return USUAL_TALK;
    if (sourceAudioPath === sound && made > 0) return normalizeAudioDuration(made);
    const seconds = lengthOf(sourceAudioPath, 'audio');
    return typeof seconds === 'number' ? normalizeAudioDuration(seconds) : (own ?? USUAL_TALK);
  };
  return {
    sourceImageUrl,
    sourceAudioPath,
    duration: length(),
    // Else it would count as a file that somebody has named, and stay when the link is cut.
    ...(hasLinkedPicture && picture && { imageSource: 'connected' }),
    // A link drawn from a sound means that sound, whatever was chosen before.
    ...(sound && (connected || sound !== ownSound) && { audioSource: 'connected' }),
  };
}

/** Nodes by agents often leave the mode out: then the links count, unless a file is named. */
function isConnected(mode: unknown, own: string, linked: string | undefined): boolean {
  return mode === 'connected' || (mode === undefined && (!own || own === linked));
}

function voiceInputs(data: Data, inputs: Input[]): Data {
  if (data.audioSource !== 'connected') return {};
  const sounds = inputs.filter(({ handle }) => handle === 'audio').map(({ node }) => voiceOf(node));
  return { sourceAudioPath: sounds.find((url) => url !== undefined) ?? '' };
}

function upscaleInputs(data: Data, inputs: Input[], lengthOf: LengthOf): Data {
  const offered = inputs[0] && nodeVideoUrl(inputs[0].node);
  const source = offered ? { sourceVideoUrl: offered, sourceVideoPath: null } : {};
  const url = offered || textOf(data.sourceVideoUrl);
  if (!url) return { sourceDurationSec: null, durationError: null };
  const length = lengthOf(url, 'video');
  if (length === undefined) {
    // Until it is measured, nothing is known of a new film, and all that was known of the old one holds.
    const isNew = url !== data.sourceVideoUrl;
    return { ...source, ...(isNew && { sourceDurationSec: null, durationError: null }) };
  }
  const isRead = typeof length === 'number';
  return {
    ...source,
    sourceDurationSec: isRead ? length : null,
    durationError: isRead
      ? (checkUpscaleSourceDuration(length) ?? null)
      : length || 'canvas.aiVideoUpscale.durationReadError',
  };
}

/** Whole seconds, as a talking film is ordered. */
export function normalizeAudioDuration(seconds: number): number {
  return Number.isFinite(seconds) && seconds > 0 ? Math.max(1, Math.ceil(seconds)) : USUAL_TALK;
}

/** How long the sound of a node is, as far as the node knows; else 0. */
export function audioResultDuration(data: Data): number {
  const known = [data.resultDuration, data.duration].find((value) => typeof value === 'number' && value > 0);
  return typeof known === 'number' ? known : 0;
}

/** The key of the text that says why a film of this length cannot be upscaled. */
export function checkUpscaleSourceDuration(seconds: number): string | undefined {
  if (!Number.isFinite(seconds) || seconds <= 0) return 'canvas.aiVideoUpscale.durationInvalid';
  return seconds > LONGEST_UPSCALE ? 'canvas.aiVideoUpscale.durationTooLong' : undefined;
}
