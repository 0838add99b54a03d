/*
 * Turns a canvas node into the order that generates it: a channel, a request and a patch for the
 * node. The node first takes in what its links bring, then the maker for its kind checks the data
 * and builds the fields of the request. What the node is made from is recorded last, with the
 * maker's changes included. An input that will not do ends in `NodeOrderRefused`. The canvas
 * passed in is not changed; new values for the node are handed back in `nodePatch`.
 */
import { messageOf } from '../../errors';
import { multiDialogueOrderOf, validateMultiDialogue } from '../../generation/dialogue/multiDialogue';
import { directorScalarsOf } from '../../generation/director/scalars';
import {
  DirectorGenerateValidationError,
  validateLtxDirectorRequest,
} from '../../generation/director/validateLtxDirectorRequest';
import { validateAiMusicParams } from '../../generation/music/aiMusic';
import { quorvelSecondsFromFrames } from '../../generation/studio/frames';
import { QuorvelStudioValidationError } from '../../generation/studio/QuorvelStudioValidationError';
import {
  QUORVEL_MAX_SEGMENT_SECONDS,
  sourceSegmentsOrWhole,
  validateSourceSegments,
} from '../../generation/studio/sourceSegments';
import { buildQuorvelStudioRequest } from '../../generation/studio/studioRequest';
import { validateQuorvelStudioNode } from '../../generation/studio/validateQuorvelStudio';
import { withMediaOfMode } from '../../generation/studio/withMediaOfMode';
import { textOf } from '../../json';
import type { Cast } from '../../series/castInShot';
import { isValidReferenceAudioDuration } from '../../series/referenceVoice';
import {
  LIP_SYNC_MODEL,
  LTX_DIRECTOR_MODEL_ID,
  type ModelType,
  MULTI_DIALOGUE_MODEL_ID,
  QUORVEL_STUDIO_MODEL_ID,
} from '../../settings/models';
import {
  MAX_REFERENCE_IMAGES,
  nearestAspectRatio,
  normalizeImageQuality,
  resolutionClassOf,
  resolveVideoSize,
  type VideoSize,
} from '../../visualSpec';
import type { CanvasNode } from '../CanvasDocument';
import type { Canvas } from '../canvasText';
import { isOfShot, readCastPictures } from '../media/castPictures';
import { lookInto } from '../media/MediaGraph';
import { sourcesOf } from '../media/madeFrom';
import { findReferences, type Reference } from '../media/references';
import { patchData } from './boxes';
import type { CanvasNodeData, QuorvelSourceSegment, QuorvelStudioNodeData } from './data';
import { filmPromptText } from './filmPrompt';
import { type MediaToMeasure, syncNodeInputs } from './inputs';
import { type AiNodeType, isAiNodeType } from './kinds';
import { missingInput, wordsToSpeak } from './missingInput';
import type { CanvasSurroundings } from './newNodeData';
import { normalizeNodeData } from './normalizeNodeData';
import type { NodeOrder, NodeOrderChannel, NodeOrderRequests, OrderPlace } from './orderRequests';
import { splitPrompt } from './promptPictures';

/** What the order of some kinds waits for. Each raises its reason when it cannot answer. */
export interface OrderHelpers extends CanvasSurroundings {
  /** Whether the gateway offers a model, and if not, in which words that is told. */
  checkModel(id: string, type: ModelType): Promise<{ available: boolean; error?: string }>;
  /** Seconds. */
  measure(media: MediaToMeasure): Promise<number>;
  /** The pieces of a long film, ending at its cuts. */
  planSegments(videoUrl: string, seconds: number): Promise<QuorvelSourceSegment[]>;
  /** That of the series; nobody in any other project. */
  readCast(projectId: string): Promise<Cast>;
}

/**
 * Wishes of the asker, each read by one maker: `allowTextOnly` by that of films, `skipCatalog` by
 * that of sounds. The others ignore them.
 */
export interface OrderOptions {
  /** For a film without a picture to start from: made from text alone, where the asker can say so. */
  allowTextOnly?: boolean;
  /** Sounds are made, not taken from the library. */
  skipCatalog?: boolean;
}

/** Why a node cannot be generated as it stands. */
export class NodeOrderRefused extends Error {
  /**
   * Without this an instance would carry the name "Error".
   */
  override name = 'NodeOrderRefused';

  /**
   * A refusal can bring changes for the node as well, as when a film without a picture still keeps
   * the model chosen for it.
   */
  constructor(
    message: string,
    /** The user sees what is missing, so the node need not say it. */
    readonly isSilent = false,
    readonly nodePatch: Record<string, unknown> = {},
  ) {
    super(message);
  }
}

/**
 * The order that generates a node: its button and the agents' tools send the same. The node takes what its links
 * bring first. Raises `NodeOrderRefused`; whether the node is being generated already is for the caller to see.
 */
export async function makeNodeOrder(
  canvas: Canvas,
  place: OrderPlace,
  helpers: OrderHelpers,
  options: OrderOptions = {},
): Promise<NodeOrder> {
  const stored = canvas.nodes.find(({ id }) => id === place.nodeId);
  if (!stored || !isAiNodeType(stored.type)) {
    throw new NodeOrderRefused(`No node to generate: ${place.nodeId}`, true);
  }
  const kind = stored.type;
  // Asked before the inputs are measured, so a model that is not offered is told first, even where
  // the picture or the sound is missing too.
  if (kind === 'digitalHuman') await checkTalkModel(helpers);
  const node = await withInputs(canvas, stored, helpers);
  // Only the maker and the search for references see the normalized data. The patch is worked out
  // from `node`, so defaults filled in here are not written back by that comparison.
  const data = normalizeNodeData(kind, node.data, node.id);
  // The compiler cannot tie the maker to the data by `kind`; the cast holds because both were
  // picked with the same `kind`.
  const make = MAKERS[kind] as Maker<AiNodeType>;
  // A function rather than a value, so that the cast is read only when a maker asks for
  // references, and then only for a node that belongs to a shot.
  const listReferences = async () => {
    const cast = isOfShot(canvas, node.id) ? await helpers.readCast(place.projectId) : undefined;
    return findReferences(
      { ...node, data },
      lookInto(canvas),
      cast && readCastPictures(canvas, cast)(node.id),
    );
  };
  const { channel, fields, nodePatch } = await make(data, helpers, { ...options, listReferences });
  // A presenter's own label is passed over, and its job goes by the translated title.
  const named = kind === 'digitalHuman' ? undefined : textOf(data.label);
  const label = named ?? defaultLabel(kind, helpers);
  // The pieces of a long film, for instance, were planned for this order.
  const ordered = nodePatch ? patchData(node, nodePatch) : node;
  // The ordered node takes the place of the stored one in a new list, so its sources are read with
  // the inputs and the maker's patch in place. Were they read from the stored node, the record
  // could differ from what is sent.
  const nodes = canvas.nodes.map((other) => (other === stored ? ordered : other));
  const orderedFrom = sourcesOf(node.id, { nodes, edges: canvas.edges });
  // A request to describe a picture goes out without a label and without the record of its
  // sources.
  const told = channel === 'image:reversePrompt' ? place : { ...place, label, orderedFrom };
  // Fields that are undefined are left out, so makers can use undefined for "not given"; 0, false
  // and empty text stay. The place is spread last and wins over a field of the same name.
  const request = Object.fromEntries(
    Object.entries({ ...fields, ...told }).filter(([, value]) => value !== undefined),
  );
  // Later parts win: first what the links brought, then what the maker chose, then the record, if
  // there is one.
  const patch = { ...changesOf(stored, node), ...nodePatch, ...(orderedFrom && { orderedFrom }) };
  return { channel, request, nodePatch: patch } as NodeOrder;
}

/** What a job is called whose node has no name. */
function defaultLabel(kind: AiNodeType, { translate }: CanvasSurroundings): string {
  const fixed: Partial<Record<AiNodeType, string>> = {
    aiImage: 'AI Image',
    aiText: 'AI Text',
    aiAudio: 'AI Audio',
    aiSfx: 'Sound Effect',
    aiVideo: 'Video',
  };
  // Kinds without a fixed name use their title, as "canvas.aiMusic.title" for music.
  return fixed[kind] ?? translate(`canvas.${kind}.title`);
}

/**
 * Syncs the inputs twice. The first pass tells which media have no known length, and the second
 * runs on the same canvas with the measured lengths filled in.
 */
async function withInputs(canvas: Canvas, node: CanvasNode, helpers: OrderHelpers): Promise<CanvasNode> {
  const lengths = new Map<string, number | string>();
  const sync = () => syncNodeInputs(canvas, { lengths, translate: helpers.translate, onlyNodeId: node.id });
  for (const media of sync().toMeasure) {
    // A failed measurement does not end the order here. Its message goes into the map in place of
    // the seconds, and the second pass gets to see it.
    lengths.set(media.url, await helpers.measure(media).catch((error) => messageOf(error, '')));
  }
  return sync().nodes.find(({ id }) => id === node.id) ?? node;
}

/**
 * Values are compared by identity, so a new array with equal contents counts as a change. A field
 * that is gone from `after` is not reported.
 */
function changesOf(before: CanvasNode, after: CanvasNode): Record<string, unknown> {
  return Object.fromEntries(Object.entries(after.data).filter(([key, value]) => before.data[key] !== value));
}

/**
 * A union with one member for each channel, so that a maker cannot pair a channel with the fields
 * of another. Place and label are left out because `makeNodeOrder` adds them for all kinds.
 */
type Made = {
  [Channel in NodeOrderChannel]: {
    channel: Channel;
    fields: Omit<NodeOrderRequests[Channel], keyof OrderPlace | 'label'>;
    nodePatch?: Record<string, unknown>;
  };
}[NodeOrderChannel];

/**
 * May answer at once or later, as the caller awaits both. An error thrown by a plain maker reaches
 * the asker as a rejection too.
 */
type Maker<Kind extends AiNodeType> = (
  data: CanvasNodeData[Kind],
  helpers: OrderHelpers,
  options: OrderOptions & { listReferences(): Promise<Reference[]> },
) => Made | Promise<Made>;

/**
 * The type demands a maker for each kind, so a new kind does not compile until it has one. Where a
 * maker returns `model` in its patch, the node keeps the model it was ordered with, even if the
 * settings change later.
 */
const MAKERS: { [Kind in AiNodeType]: Maker<Kind> } = {
  async aiImage(data, helpers, { listReferences }) {
    const { quality } = data;
    const prompt = splitPrompt(data.prompt).words;
    // Checked with the words alone, so a prompt from which no words remain counts as empty.
    checkInputs('aiImage', { ...data, prompt }, helpers);
    const size = pictureSize(data, helpers);
    const model = chosenModel(data, 'image', helpers);
    // The linked ones are not copied into the node: a link that is cut brings nothing any more.
    const references = await listReferences();
    // Keeps the order in which the references were found, not that of the arguments, and skips
    // those without an address. Chosen and linked pictures share one list, cut at the maximum.
    // Those from the prompt and the cast go into a field of their own, uncut.
    const urlsBy = (...by: Reference['by'][]) =>
      references.flatMap((one) => (one.url && by.includes(one.by) ? one.url : []));
    const otherReferenceUrls = urlsBy('prompt', 'cast');
    return {
      channel: 'image:generate',
      fields: {
        prompt,
        referenceImageDataUrls: urlsBy('choice', 'link').slice(0, MAX_REFERENCE_IMAGES),
        otherReferenceUrls: otherReferenceUrls.length > 0 ? otherReferenceUrls : undefined,
        model,
        size,
        quality: normalizeImageQuality(quality),
      },
      nodePatch: { model },
    };
  },

  aiText(data, helpers) {
    const { prompt, skillId } = data;
    checkInputs('aiText', data, helpers);
    const model = chosenModel(data, 'chat', helpers);
    // An empty skill id becomes undefined and so drops out of the request.
    const fields = { prompt, skillId: skillId || undefined, model };
    return { channel: 'text:generate', fields, nodePatch: { model } };
  },

  aiAudio(data, helpers) {
    const { voice, responseFormat } = data;
    const prompt = wordsToSpeak(data);
    checkInputs('aiAudio', data, helpers);
    const model = chosenModel(data, 'tts', helpers);
    // The node's own speed is that of its player.
    const fields = { prompt, voice, speed: 1, responseFormat, model };
    return { channel: 'audio:generate', fields, nodePatch: { model } };
  },

  aiSfx(data, helpers, { skipCatalog }) {
    const { prompt, duration } = data;
    checkInputs('aiSfx', data, helpers);
    const model = chosenModel(data, 'sfx', helpers);
    // A length of 0 counts as unset and becomes 10, just like a missing one.
    const fields = { prompt, model, duration: duration || 10, skipCatalog };
    return { channel: 'sfx:generate', fields, nodePatch: { model } };
  },

  async aiVoiceClone(data, helpers) {
    const prompt = data.prompt.trim();
    const audioPath = data.sourceAudioPath.trim();
    checkInputs('aiVoiceClone', data, helpers);
    // A sound that cannot be measured gets a reason of its own, apart from one of the wrong
    // length. The test is for undefined, so that a length of 0 still goes on to the check of the
    // range.
    const seconds = await helpers.measure({ url: audioPath, kind: 'audio' }).catch(() => undefined);
    if (seconds === undefined) throw refuse(helpers, 'aiVoiceClone.audioProbeFailed');
    if (!isValidReferenceAudioDuration(seconds)) {
      throw refuse(helpers, 'aiVoiceClone.invalidReferenceDuration');
    }
    const model = chosenModel(data, 'voice-clone', helpers);
    return { channel: 'voice-clone:generate', fields: { prompt, audioPath, model }, nodePatch: { model } };
  },

  async aiMultiDialogue(data, helpers) {
    const { available, error } = await helpers.checkModel(MULTI_DIALOGUE_MODEL_ID, 'voice-clone');
    if (!available) throw unavailable(helpers, 'aiMultiDialogue', error);
    const verdict = validateMultiDialogue(data);
    // The verdict's error is the last part of the text's key, so each error the check can return
    // needs a text under "validation".
    if (!verdict.ok) throw refuse(helpers, `aiMultiDialogue.validation.${verdict.error}`);
    const fields = { ...multiDialogueOrderOf(data), model: data.model.trim() };
    return { channel: 'multi-dialogue:generate', fields };
  },

  aiMusic(data, helpers) {
    // Music has a check of its own in place of `checkInputs`. The model comes from the node alone,
    // with no fallback to the settings and no patch.
    const verdict = validateAiMusicParams(data);
    if (!verdict.ok) throw refuse(helpers, `aiMusic.validation.${verdict.error}`);
    const { model, duration, bpm, timesignature, language, caption, lyrics, tags, seed } = data;
    return {
      channel: 'ai-music:generate',
      fields: {
        model: model.trim(),
        duration,
        bpm,
        timesignature,
        language,
        caption: caption.trim(),
        lyrics: lyrics.trim(),
        tags,
        negativePrompt: data.negativePrompt?.trim() || undefined,
        seed,
      },
    };
  },

  aiVideo(data, helpers, { allowTextOnly }) {
    const { duration, width, height } = data;
    // Chosen before the check, because a refusal hands the model to the node as well.
    const model = chosenModel(data, 'video', helpers);
    const imageUrls = data.sourceImageUrls.filter((url) => url.trim());
    // Where text alone will do, no picture is missing.
    const given = allowTextOnly ? { ...data, sourceImageUrls: ['-'] } : data;
    checkInputs('aiVideo', given, helpers, { model });
    const prompt = filmPromptText(splitPrompt(data.prompt).words);
    return {
      channel: 'video:generate',
      fields: { prompt, imageUrls, model, duration, ...frameToOrder(width, height, helpers) },
      nodePatch: { model },
    };
  },

  aiVideoUpscale(data, helpers) {
    const { sourceVideoUrl, sourceDurationSec, durationError } = data;
    // Must come first: the address of the film is taken as present below. The length is rounded up
    // to whole seconds, 4.2 to 5, and an unknown one becomes 1.
    checkInputs('aiVideoUpscale', data, helpers);
    if (durationError) throw new NodeOrderRefused(durationError);
    return {
      channel: 'video:generate',
      fields: {
        prompt: '',
        model: data.model.trim(),
        videoUrl: sourceVideoUrl!,
        duration: Math.ceil(sourceDurationSec ?? 1),
        width: 1280,
        height: 720,
      },
    };
  },

  digitalHuman(data, helpers) {
    const { sourceImageUrl, sourceAudioPath, width, height, duration } = data;
    checkInputs('digitalHuman', data, helpers);
    const model = LIP_SYNC_MODEL;
    // A width or height of 0 counts as unset. `TALK_FRAME` stands further down, which works
    // because it is read only when the maker is called.
    const frame = { width: width || TALK_FRAME.width, height: height || TALK_FRAME.height };
    return {
      channel: 'lipSync:generate',
      fields: { imagePath: sourceImageUrl, audioPath: sourceAudioPath, model, ...frame, duration },
      nodePatch: { model },
    };
  },

  imageReversePrompt(data, helpers) {
    // Borrows the presenter's text for a missing picture, and is silent.
    if (!data.sourceImageUrl) throw refuse(helpers, 'digitalHuman.noImage', true);
    const fields = { imageUrl: data.sourceImageUrl, model: textOf(data.model) };
    return { channel: 'image:reversePrompt', fields };
  },

  ltxDirector(data, helpers) {
    const { timelineData } = data;
    try {
      validateLtxDirectorRequest(timelineData);
    } catch (error) {
      // Only errors of the check become refusals; anything else is passed on unchanged.
      if (!(error instanceof DirectorGenerateValidationError)) throw error;
      // For this code the error's own message is shown as it is; the other codes serve as keys of
      // translated texts.
      const isTold = error.code === 'ltxDirector.retakeMode';
      throw isTold ? new NodeOrderRefused(error.message) : refuse(helpers, error.code);
    }
    const scalars = directorScalarsOf(data);
    // The custom size is fitted to a frame that can be ordered. The same numbers replace the
    // custom ones in the scalars below, so both parts of the request agree.
    const frame = frameToOrder(scalars.custom_width, scalars.custom_height, helpers);
    // A blank model falls back to the fixed one for this kind, not to that of the settings.
    const model = textOf(data.model)?.trim() ? data.model : LTX_DIRECTOR_MODEL_ID;
    return {
      channel: 'video:generate',
      fields: {
        prompt: timelineData.global_prompt,
        model,
        duration: scalars.duration_seconds,
        ...frame,
        ltxDirectorTimeline: timelineData,
        ltxDirectorScalars: { ...scalars, custom_width: frame.width, custom_height: frame.height },
      },
      nodePatch: { model },
    };
  },

  async quorvelStudio(data, helpers) {
    // Asked outside the `try`, so that this refusal does not pass through the `catch` below.
    const { available } = await helpers.checkModel(QUORVEL_STUDIO_MODEL_ID, 'video');
    if (!available) throw refuse(helpers, 'quorvelStudio.modelUnavailable');
    try {
      validateQuorvelStudioNode(data);
      const segments = await segmentsToSend(withMediaOfMode(data), helpers);
      // Only enabled pieces are sent, as start and end. The node gets the whole list, and only if
      // it is not the very array it already holds, so pieces that are switched off are not lost.
      const enabled = (segments ?? []).filter((segment) => segment.enabled);
      const sourceSegments = enabled.map(({ start, end }) => ({ start, end }));
      const { prompt, model, length, fps, width, height } = data;
      return {
        channel: 'video:generate',
        fields: {
          prompt,
          model,
          duration: quorvelSecondsFromFrames(length, fps),
          width,
          height,
          quorvelStudio: buildQuorvelStudioRequest(data, enabled.length > 0 ? { sourceSegments } : {}),
        },
        nodePatch: {
          model,
          ...(segments && segments !== data.sourceSegments && { sourceSegments: segments }),
        },
      };
    } catch (error) {
      // A failed check is told in one general text. Other errors, such as a film that cannot be
      // measured, keep their own message where they have one.
      if (error instanceof QuorvelStudioValidationError) throw refuse(helpers, 'quorvelStudio.invalid');
      throw new NodeOrderRefused(messageOf(error, helpers.translate('canvas.quorvelStudio.invalid')));
    }
  },
};

/** The pieces of the source; those of a long film are planned here unless somebody has cut it already. */
async function segmentsToSend(
  { source, sourceSegments }: QuorvelStudioNodeData,
  helpers: OrderHelpers,
): Promise<QuorvelSourceSegment[] | undefined> {
  if (source?.kind !== 'video') return undefined;
  const seconds = await helpers.measure({ url: source.assetUrl, kind: 'video' });
  // A film of exactly the maximum length is not long yet, and an empty list of pieces counts as
  // uncut.
  const isLong = seconds > QUORVEL_MAX_SEGMENT_SECONDS && !sourceSegments?.length;
  const segments = isLong
    ? await helpers.planSegments(source.assetUrl, seconds)
    : sourceSegmentsOrWhole(sourceSegments, seconds);
  // Planned pieces are checked just like those cut by hand. An error from here is turned into a
  // refusal by the maker that called.
  validateSourceSegments(segments, seconds);
  return segments;
}

/** Of a presenter whose node names none. */
export const TALK_FRAME = { width: 720, height: 1280 };

async function checkTalkModel(helpers: OrderHelpers): Promise<void> {
  const { available, error } = await helpers.checkModel(LIP_SYNC_MODEL, 'video');
  // The refusal also empties the node's model.
  if (!available) throw unavailable(helpers, 'digitalHuman', error, { model: '' });
}

/** The size in which a picture is made, as "1280x720". Agents may give the frame instead, or leave it to the project. */
export function pictureSize(
  { size, width, height }: Pick<CanvasNodeData['aiImage'], 'size' | 'width' | 'height'>,
  { aspectRatio }: Pick<CanvasSurroundings, 'aspectRatio'>,
): string {
  // A written size wins over the frame. Width and height count only together: 64 and 96 give
  // "64x96", while 64 alone, or with a height of 0, leaves the size to the project.
  const own = size?.trim() || (width && height && `${width}x${height}`);
  return own || resolveVideoSize('720p', aspectRatio).size;
}

/** The frame in which a film is made: the node's, at most 720 pixels on its short side, else the project's. */
export function frameToOrder(
  width: number | undefined,
  height: number | undefined,
  { aspectRatio }: Pick<CanvasSurroundings, 'aspectRatio'>,
): Pick<VideoSize, 'width' | 'height' | 'ratio' | 'resolution'> {
  // A missing number becomes NaN, which is not above 0, so one missing side makes the whole frame
  // unset.
  const isSet = Number(width) > 0 && Number(height) > 0;
  const wanted = isSet ? resolutionClassOf(Number(width), Number(height)) : '720p';
  // The node's numbers are not passed on as they are. They only pick a class and the nearest
  // ratio, and the frame for those two is what gets ordered.
  const frame = resolveVideoSize(
    wanted === '1080p' ? '720p' : wanted,
    isSet ? nearestAspectRatio(width, height) : aspectRatio,
  );
  // Picked one by one because callers spread the result into their request, where the remaining
  // fields do not belong.
  return { width: frame.width, height: frame.height, ratio: frame.ratio, resolution: frame.resolution };
}

/** The node's own model, else the one of the settings, which the node then keeps. */
function chosenModel(data: { model?: string }, type: ModelType, { modelFor }: CanvasSurroundings): string {
  // A model of blanks alone counts as none.
  return data.model?.trim() || modelFor(type);
}

/** Their fields are empty before the user's eyes. */
const SEEN = ['aiText.emptyPrompt', 'aiAudio.emptyPrompt', 'aiVideo.emptyPrompt'];

function checkInputs<Kind extends Parameters<typeof missingInput>[0]>(
  kind: Kind,
  data: CanvasNodeData[Kind],
  helpers: CanvasSurroundings,
  nodePatch?: Record<string, unknown>,
): void {
  // Reports one missing input at a time, as the key of its text. Keys in `SEEN` make the refusal
  // silent.
  const missing = missingInput(kind, data);
  if (missing) throw refuse(helpers, missing, SEEN.includes(missing), nodePatch);
}

/**
 * Returns the error instead of throwing it. Callers write `throw refuse(...)`, which lets the
 * compiler see that the code after it is not reached.
 */
function refuse(
  { translate }: CanvasSurroundings,
  key: string,
  isSilent = false,
  nodePatch: Record<string, unknown> = {},
): NodeOrderRefused {
  return new NodeOrderRefused(translate(`canvas.${key}`), isSilent, nodePatch);
}

function unavailable(
  helpers: CanvasSurroundings,
  kind: AiNodeType,
  error: string | undefined,
  nodePatch: Record<string, unknown> = {},
): NodeOrderRefused {
  // The gateway's own words come first; an empty message falls back to the translated text as
  // well.
  const message = error || helpers.translate(`canvas.${kind}.modelUnavailable`);
  return new NodeOrderRefused(message, false, nodePatch);
}
