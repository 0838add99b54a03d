/*
 * Turns the shots of a storyboard into the two tracks of a director node. The links of the canvas
 * are followed from each shot to its nodes, and what those hold is sorted into films, pictures,
 * sounds and bare prompts. These lists are then laid end to end in frames, and the result is
 * written into the director's data together with a matching duration. The first entry of a list is
 * the one used, so the order of the links decides which result a shot shows.
 */
import { collectStoryboardShots, type GraphNode, shotOfLink } from '../../canvas/canvasGraph';
import type { LtxDirectorNodeData } from '../../canvas/nodes/data';
import { setDirectorDurationFrames, syncNormalRange, wholeFrames } from './scalars';
import type { DirectorAudioSegment, DirectorMainSegment } from './timeline';
import { endOf } from './track';
import { containsPipe } from './validateLtxDirectorRequest';

// A storyboard becomes a film: each shot takes its place on the main track with the best that its nodes have made.

interface Link {
  source: string;
  target: string;
  sourceHandle?: string | null;
}

/** What hangs on one shot, in the order of its links. */
export interface StoryboardShotInputs {
  id: string;
  shotNumber: number;
  /** Seconds. */
  duration: number;
  videos: { nodeId: string; resultVideoUrl: string; prompt: string }[];
  images: { nodeId: string; resultImageUrl: string; prompt: string }[];
  /** Of pictures and films that are still to be made. */
  textPrompts: { nodeId: string; prompt: string }[];
  /**
   * The duration is in seconds and is left out when the node holds no finite number.
   */
  audios: { nodeId: string; resultAudioPath: string; resultDuration?: number }[];
}

export interface BuiltTimeline {
  segments: DirectorMainSegment[];
  audioSegments: DirectorAudioSegment[];
  /**
   * Reaches to the end of the last shot or of the last sound, whichever is later, and is at least
   * 1.
   */
  duration_frames: number;
}

/** The director that the storyboard as a whole feeds. */
export function connectedDirectorNodeId(
  sourceId: string,
  nodes: readonly GraphNode[],
  edges: readonly Link[],
): string | undefined {
  const directors = new Set(nodes.filter(({ type }) => type === 'ltxDirector').map(({ id }) => id));
  // A link without a handle counts as one from the whole storyboard; one that leaves from a single
  // shot does not. With several directors the earliest link wins.
  return edges.find(
    ({ source, sourceHandle, target }) =>
      source === sourceId && (sourceHandle ?? 'source') === 'source' && directors.has(target),
  )?.target;
}

export function collectStoryboardShotInputs(
  storyboard: GraphNode,
  nodes: readonly GraphNode[],
  edges: readonly Link[],
): StoryboardShotInputs[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  return collectStoryboardShots(storyboard).map(({ id, shotNumber, duration }) => {
    const inputs: StoryboardShotInputs = {
      id,
      shotNumber,
      duration,
      videos: [],
      images: [],
      textPrompts: [],
      audios: [],
    };
    for (const nodeId of nodesOfShot(storyboard.id, id, byId, edges)) {
      const node = byId.get(nodeId);
      // A link may point at a node that is not in the list; it is passed over.
      if (node) addOffer(inputs, node);
    }
    return inputs;
  });
}

/** The nodes linked to the shot, and the films made from its pictures, however often those were drawn again. */
function nodesOfShot(
  storyboardId: string,
  shotId: string,
  byId: ReadonlyMap<string, GraphNode>,
  edges: readonly Link[],
): string[] {
  // Maps each node to the index of the link that first reached it. This keeps a node from being
  // listed twice and lets both passes below be merged into one order at the end.
  const firstLink = new Map<string, number>();
  const follow = (leaves: (edge: Link) => boolean) =>
    edges.forEach((edge, index) => {
      if (leaves(edge) && !firstLink.has(edge.target)) firstLink.set(edge.target, index);
    });
  follow(({ source, sourceHandle }) => source === storyboardId && sourceHandle === `shot-${shotId}`);
  const typeOf = (id: string) => byId.get(id)?.type;
  // The set grows while it is gone through. It ends at the pictures of other shots.
  const pictures = new Set([...firstLink.keys()].filter((id) => typeOf(id) === 'aiImage'));
  // Pictures that hang on a shot by a link of their own are not entered from another picture, or
  // their films would show up under two shots.
  const ofRows = new Set(edges.flatMap((edge) => (shotOfLink(edge) === undefined ? [] : edge.target)));
  // A Set also visits what is added during the loop and takes nothing twice, so even a ring of
  // links comes to an end. With A redrawn as B and B made into film V, A has no film, so B is
  // added; B has one, so the search stops there.
  for (const picture of pictures) {
    const next = edges.filter(({ source }) => source === picture).map(({ target }) => target);
    if (next.some((id) => typeOf(id) === 'aiVideo')) continue;
    for (const id of next) if (typeOf(id) === 'aiImage' && !ofRows.has(id)) pictures.add(id);
  }
  // Has to come after the loop, when the pictures are complete. Only films are added here: a
  // redrawn picture that the shot does not link to is a way to its film and is not offered itself.
  follow(({ source, target }) => pictures.has(source) && typeOf(target) === 'aiVideo');
  return [...firstLink].toSorted(([, a], [, b]) => a - b).map(([id]) => id);
}

function addOffer(inputs: StoryboardShotInputs, { id: nodeId, type, data = {} }: GraphNode): void {
  const text = (name: string) => (typeof data[name] === 'string' ? data[name] : '');
  const prompt = text('prompt');
  const resultAudioPath = text('resultAudioPath').trim();
  // Asked of every type of node, and apart from the choice below, so one node can offer a sound as
  // well as a picture or film.
  if (resultAudioPath) {
    const { resultDuration } = data;
    const isKnown = typeof resultDuration === 'number' && Number.isFinite(resultDuration);
    inputs.audios.push({ nodeId, resultAudioPath, ...(isKnown && { resultDuration }) });
  }
  const resultVideoUrl = type === 'aiVideo' ? text('resultVideoUrl').trim() : '';
  const resultImageUrl = type === 'aiImage' ? text('resultImageUrl').trim() : '';
  // A prompt counts as text only while its node has no result; a finished node brings its prompt
  // along with the file.
  if (resultVideoUrl) inputs.videos.push({ nodeId, resultVideoUrl, prompt });
  else if (resultImageUrl) inputs.images.push({ nodeId, resultImageUrl, prompt });
  else if ((type === 'aiVideo' || type === 'aiImage') && prompt.trim()) {
    inputs.textPrompts.push({ nodeId, prompt });
  }
}

/** One shot after the other, by number. A sound longer than its shot runs on under the next ones. */
export function buildTimelineFromShots(
  shots: readonly StoryboardShotInputs[],
  frameRate: number,
): BuiltTimeline {
  const rate = frameRate > 0 ? frameRate : 24;
  const built: BuiltTimeline = { segments: [], audioSegments: [], duration_frames: 1 };
  // Equal numbers are ordered by id, so the result does not depend on the order of the input.
  const inOrder = shots.toSorted((a, b) => a.shotNumber - b.shotNumber || a.id.localeCompare(b.id));
  let start = 0;
  for (const shot of inOrder) {
    const length = wholeFrames(Math.max(0, shot.duration) * rate);
    const main = shotMainSegment(shot, { start, length });
    const audio = shotAudioSegment(shot, start, rate);
    if (main) built.segments.push(main);
    if (audio) built.audioSegments.push(audio);
    // Moves on even when the shot offered nothing, which leaves a gap of its length. Lengths are
    // rounded before they are added, so neighbouring segments meet exactly.
    start += length;
  }
  // Two shots of 2 s at 24 frames end at 96; a sound of 5 s on the second runs from 48 to 168, so
  // the film lasts 168.
  built.duration_frames = Math.max(1, start, ...built.audioSegments.map(endOf));
  return built;
}

/**
 * A film goes before a picture and a picture before a bare prompt. The id comes from the shot, so
 * building again gives the same ids.
 */
function shotMainSegment(
  { id: shotId, videos, images, textPrompts }: StoryboardShotInputs,
  place: { start: number; length: number },
): DirectorMainSegment | undefined {
  const id = `sb-main-${shotId}`;
  const [video] = videos;
  if (video) {
    const prompt = withoutPipes(video.prompt);
    return { id, type: 'video', ...place, prompt, assetUrl: video.resultVideoUrl };
  }
  const [image] = images;
  if (image)
    return {
      id,
      type: 'image',
      ...place,
      prompt: withoutPipes(image.prompt),
      assetUrl: image.resultImageUrl,
    };
  const [text] = textPrompts;
  return text && { id, type: 'text', ...place, prompt: withoutPipes(text.prompt).trim() };
}

/** The prompt of a film has two parts with that sign between them, which no segment may hold. */
function withoutPipes(prompt: string): string {
  if (!containsPipe(prompt)) return prompt;
  const parts = prompt.split('|').map((part) => part.trim());
  // Empty parts fall away: "a cat || rain" becomes two lines, not three.
  return parts.filter(Boolean).join('\n');
}

function shotAudioSegment(
  { id, duration, audios: [audio] }: StoryboardShotInputs,
  start: number,
  frameRate: number,
): DirectorAudioSegment | undefined {
  if (!audio) return undefined;
  const { resultDuration = 0, resultAudioPath: assetUrl } = audio;
  // A sound of unknown or zero length is taken to last as long as its shot.
  const length = wholeFrames((resultDuration > 0 ? resultDuration : duration) * frameRate);
  return {
    id: `sb-audio-${id}`,
    type: 'audio',
    start,
    length,
    trimStart: 0,
    assetUrl,
    audioDurationFrames: length,
  };
}

/** Both tracks are the storyboard's now; guiding videos, prompts and switches stay. */
export function applyBuiltTimeline(
  data: LtxDirectorNodeData,
  { segments, audioSegments, duration_frames }: BuiltTimeline,
): LtxDirectorNodeData {
  const hasAudio = audioSegments.length > 0;
  // The start is set to zero before the duration, because the end fields are computed from both.
  const fromStart = { ...data, start_frame: 0, start_second: 0, use_custom_audio: hasAudio };
  const changed = setDirectorDurationFrames(fromStart, duration_frames);
  const timeline = { ...data.timelineData, segments, audioSegments, audioTrackEnabled: hasAudio };
  // Needs the settings with the new duration, or the normal range would keep the old length.
  return { ...changed, timelineData: syncNormalRange(timeline, changed) };
}
