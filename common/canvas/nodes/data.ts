import { z } from 'zod';
import type { LtxDirectorScalars } from '../../generation/director/scalars';
import type { LtxDirectorTimeline } from '../../generation/director/timeline';
import {
  AI_MUSIC_BPM_RANGE,
  AI_MUSIC_DURATION_RANGE,
  AI_MUSIC_LANGUAGES,
  AI_MUSIC_TIME_SIGNATURES,
} from '../../generation/music/aiMusic';
import type { QuorvelStudioMode } from '../../generation/studio/modes';
import { isPlainObject } from '../../json';
import { AI_MUSIC_MODEL_ID, MULTI_DIALOGUE_MODEL_ID, SEEDVR2_MODEL_ID } from '../../settings/models';
import { resolveSkillId } from '../../skills/skillIds';
import { normalizeStoryboardShot, type StoryboardShot } from '../../storyboard';
import { CANVAS_NODE_STATUSES, type CanvasNodeStatus, type CanvasNodeType } from './kinds';

// The data of each kind of node. Agents, older versions and other programs write canvases too, so each field
// mends itself: one that cannot be used takes its default and the others keep what they hold. Fields that are
// not named here pass through.

const text = z.string().catch('');
const textOr = (otherwise: string) => z.string().catch(otherwise);
const filledTextOr = (otherwise: string) => z.string().regex(/\S/).catch(otherwise);
const optionalText = z.string().optional().catch(undefined);
const textOrNull = z.string().nullable().catch(null);
const numberOrNull = z.number().nullable().catch(null);
/** Agents like to write numbers as texts. */
const optionalNumber = z.preprocess(
  (value) => (typeof value === 'string' && value.trim() ? Number(value) : value),
  z.number().optional().catch(undefined),
);
const wholeWithin = ({ min, max }: { min: number; max: number }, otherwise: number) =>
  z
    .number()
    .catch(otherwise)
    .transform((value) => Math.min(max, Math.max(min, Math.round(value))));
const texts = z
  .array(z.unknown())
  .catch([])
  .transform((list) => list.filter((entry) => typeof entry === 'string'));
const records = z
  .array(z.unknown())
  .catch([])
  .transform((list) => list.filter(isPlainObject));

const status: z.ZodType<CanvasNodeStatus> = z.enum(CANVAS_NODE_STATUSES).catch('idle');
const generated = { label: text, status, errorMessage: z.string().nullish().catch(undefined) };
const frame = { width: optionalNumber, height: optionalNumber };
const skill = z
  .string()
  .optional()
  .catch(undefined)
  .transform((id) => (id?.trim() ? resolveSkillId(id.trim()) : undefined));

const dialogueCastMember = z.looseObject({
  characterId: text,
  name: text,
  avatarUrl: optionalText,
  speakerIndex: z.number().catch(0),
  referenceAudioUrl: text,
});

/** A column that the user added to a shot table; its values are in the shots' `customFields`. */
export type StoryboardColumn = { key: string; label: string };

export const nodeDataSchemas = {
  canvasScene: z.looseObject({ label: text, content: optionalText }),
  aiImage: z.looseObject({
    ...generated,
    prompt: text,
    sourceImageUrls: texts,
    skillId: skill,
    model: optionalText,
    /** As "1280x720". */
    size: optionalText,
    quality: optionalText,
    ...frame,
    resultImageUrl: optionalText,
  }),
  aiText: z.looseObject({
    ...generated,
    prompt: text,
    skillId: skill.transform((id) => id ?? ''),
    model: optionalText,
    resultText: text,
  }),
  aiAudio: z.looseObject({
    ...generated,
    prompt: text,
    /** What agents write instead of `prompt`. */
    text,
    model: optionalText,
    voice: optionalText,
    speed: optionalNumber,
    responseFormat: textOr('wav'),
    resultAudioPath: optionalText,
    resultDuration: optionalNumber,
  }),
  aiSfx: z.looseObject({
    ...generated,
    prompt: text,
    model: optionalText,
    duration: optionalNumber,
    resultAudioPath: optionalText,
    resultDuration: optionalNumber,
  }),
  aiVoiceClone: z.looseObject({
    ...generated,
    prompt: text,
    model: text,
    sourceAudioPath: text,
    audioSource: z.enum(['connected', 'manual', 'voice']).catch('connected'),
    resultAudioPath: text,
  }),
  aiMultiDialogue: z.looseObject({
    ...generated,
    model: filledTextOr(MULTI_DIALOGUE_MODEL_ID),
    scriptText: text,
    cast: records.pipe(z.array(dialogueCastMember)),
    resultAudioPath: text,
    resultDuration: optionalNumber,
  }),
  aiMusic: z.looseObject({
    ...generated,
    model: filledTextOr(AI_MUSIC_MODEL_ID),
    duration: wholeWithin(AI_MUSIC_DURATION_RANGE, 30),
    bpm: wholeWithin(AI_MUSIC_BPM_RANGE, 110),
    timesignature: z.enum(AI_MUSIC_TIME_SIGNATURES).catch('4'),
    language: z.enum(AI_MUSIC_LANGUAGES).catch('zh'),
    caption: text,
    lyrics: text,
    tags: texts,
    negativePrompt: optionalText,
    seed: optionalNumber,
    resultAudioPath: text,
    resultDuration: optionalNumber,
  }),
  aiVideo: z.looseObject({
    ...generated,
    prompt: text,
    sourceImageUrls: texts,
    skillId: skill,
    model: optionalText,
    duration: optionalNumber,
    ...frame,
    resultVideoUrl: optionalText,
  }),
  aiVideoUpscale: z.looseObject({
    ...generated,
    errorMessage: textOrNull,
    model: filledTextOr(SEEDVR2_MODEL_ID),
    sourceVideoUrl: textOrNull,
    sourceVideoPath: textOrNull,
    sourceDurationSec: numberOrNull,
    durationError: textOrNull,
    resultVideoUrl: text,
  }),
  digitalHuman: z.looseObject({
    ...generated,
    sourceImageUrl: text,
    sourceAudioPath: text,
    imageSource: optionalText,
    audioSource: optionalText,
    ...frame,
    duration: optionalNumber,
    model: optionalText,
    resultVideoUrl: optionalText,
    resultDuration: optionalNumber,
  }),
  image: z.looseObject({ label: text, imageUrl: optionalText }),
  video: z.looseObject({ label: text, videoUrl: optionalText }),
  audio: z.looseObject({ label: text, audioUrl: optionalText }),
  storyboard: z.looseObject({
    label: text,
    shots: z
      .array(z.unknown())
      .catch([])
      .transform((shots) => shots as StoryboardShot[]),
    customColumns: records.pipe(z.array(z.looseObject({ key: text, label: text }))),
    /** Only what the user dragged. */
    columnWidths: z.record(z.string(), z.number()).optional().catch(undefined),
  }),
  imageReversePrompt: z.looseObject({
    ...generated,
    errorMessage: textOrNull,
    sourceImageUrl: textOrNull,
    sourceImagePath: textOrNull,
    generatedPrompt: textOrNull,
    analysis: textOrNull,
    parentNodeId: textOrNull,
  }),
  nodeGroup: z.looseObject({
    label: textOr('分组'),
    collapsed: z.boolean().catch(false),
    childCount: z.number().catch(0),
  }),
} satisfies Partial<Record<CanvasNodeType, z.ZodType>>;

/** A film from a timeline. */
export type LtxDirectorNodeData = LtxDirectorScalars & {
  label: string;
  model: string;
  status: CanvasNodeStatus;
  resultVideoUrl: string;
  errorMessage?: string | null;
  timelineData: LtxDirectorTimeline;
};

export type QuorvelMediaSlot = { assetUrl: string; kind: 'image' | 'video'; fileName?: string };
/** Seconds of the source video. */
export type QuorvelSourceSegment = { start: number; end: number; enabled: boolean };

export type QuorvelStudioNodeData = {
  label: string;
  model: string;
  status: CanvasNodeStatus;
  resultVideoUrl?: string;
  errorMessage?: string | null;
  mode: QuorvelStudioMode;
  prompt: string;
  negativePrompt: string;
  useDefaultNeg: boolean;
  width: number;
  height: number;
  /** Frames. */
  length: number;
  fps: number;
  refMaxSize: number;
  batchSize: 1;
  source: QuorvelMediaSlot | null;
  /** The address of the source that has set pace, length and frame; each does so once. */
  settingsSource?: string;
  /** The film to insert into the source. */
  referenceVideo: QuorvelMediaSlot | null;
  sourceSegments?: QuorvelSourceSegment[] | null;
  /** Eight slots. */
  images: (QuorvelMediaSlot | null)[];
  /** The user's own prompt while an enhanced one is shown. */
  promptBeforeEnhance?: string;
  enhanceModel?: string;
};

type SchemaData = { [Kind in keyof typeof nodeDataSchemas]: z.infer<(typeof nodeDataSchemas)[Kind]> };

/** What the data of a node in normal form hold, by kind. */
export type CanvasNodeData = SchemaData & {
  ltxDirector: LtxDirectorNodeData;
  quorvelStudio: QuorvelStudioNodeData;
};

/** Whole shots, each with an id of its own: rows, handles and links go by it. */
export function repairShots(shots: readonly unknown[], nodeId: string): StoryboardShot[] {
  const taken = new Set<string>();
  return shots.map((raw, index) => {
    const shot = normalizeStoryboardShot(raw, { nodeId, index });
    const id = freeId(shot.id || `shot-${nodeId}-${index + 1}`, taken);
    taken.add(id);
    return id === shot.id ? shot : { ...shot, id };
  });
}

/** The id itself, or the first of "<id>-2", "<id>-3" and so on that nobody has. */
export function freeId(id: string, taken: { has(id: string): boolean }): string {
  let free = id;
  for (let next = 2; taken.has(free); next += 1) free = `${id}-${next}`;
  return free;
}
