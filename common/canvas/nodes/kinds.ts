import { ownValue, textOf } from '../../json';

/** What a node can be. Anything else in a file is shown as a text scene. */
export const CANVAS_NODE_TYPES = [
  'canvasScene',
  'aiImage',
  'aiText',
  'aiAudio',
  'aiSfx',
  'aiVoiceClone',
  'aiMultiDialogue',
  'aiMusic',
  'aiVideo',
  'aiVideoUpscale',
  'ltxDirector',
  'quorvelStudio',
  'digitalHuman',
  'image',
  'video',
  'audio',
  'storyboard',
  'imageReversePrompt',
  'nodeGroup',
] as const;
export type CanvasNodeType = (typeof CANVAS_NODE_TYPES)[number];

const KNOWN = new Set<unknown>(CANVAS_NODE_TYPES);

export function isCanvasNodeType(type: unknown): type is CanvasNodeType {
  return KNOWN.has(type);
}

/** Only a reverse prompt is ever "cancelled". */
export const CANVAS_NODE_STATUSES = ['idle', 'generating', 'done', 'error', 'cancelled'] as const;
export type CanvasNodeStatus = (typeof CANVAS_NODE_STATUSES)[number];

/** The kinds that are generated, each with the field of its data that holds what came of it. */
export const AI_RESULT_FIELDS = {
  aiImage: 'resultImageUrl',
  aiText: 'resultText',
  aiAudio: 'resultAudioPath',
  aiSfx: 'resultAudioPath',
  aiVideo: 'resultVideoUrl',
  aiVideoUpscale: 'resultVideoUrl',
  digitalHuman: 'resultVideoUrl',
  aiVoiceClone: 'resultAudioPath',
  aiMultiDialogue: 'resultAudioPath',
  aiMusic: 'resultAudioPath',
  imageReversePrompt: 'generatedPrompt',
  ltxDirector: 'resultVideoUrl',
  quorvelStudio: 'resultVideoUrl',
} as const satisfies Partial<Record<CanvasNodeType, string>>;
export type AiNodeType = keyof typeof AI_RESULT_FIELDS;

/**
 * Who orders the media of a kind when "Start generating" makes a film: the agent, in this order; the step itself, since no
 * agent has a tool for it and most work on what others make; or nobody. Texts are written, but no film waits for them.
 */
const ORDERED_BY: Record<AiNodeType, 'agent' | 'step' | 'nobody'> = {
  aiImage: 'agent',
  aiVideo: 'agent',
  aiAudio: 'agent',
  aiSfx: 'agent',
  aiMusic: 'step',
  aiVoiceClone: 'step',
  digitalHuman: 'step',
  aiText: 'nobody',
  aiMultiDialogue: 'nobody',
  aiVideoUpscale: 'nobody',
  ltxDirector: 'nobody',
  quorvelStudio: 'nobody',
  imageReversePrompt: 'nobody',
};

export function kindsOrderedBy(who: 'agent' | 'step'): AiNodeType[] {
  return (Object.keys(ORDERED_BY) as AiNodeType[]).filter((kind) => ORDERED_BY[kind] === who);
}

export function isMadeByRun({ type }: { type?: string }): boolean {
  return isAiNodeType(type) && ORDERED_BY[type] !== 'nobody';
}

export const AI_NODE_TYPES = Object.keys(AI_RESULT_FIELDS) as AiNodeType[];

export function isAiNodeType(type: string | undefined): type is AiNodeType {
  return ownValue<string>(AI_RESULT_FIELDS, type) !== undefined;
}

/** What nodes remember of their orders, and of a shot that was removed. */
export const REMEMBERED_FIELDS = ['orderedFrom', 'madeFrom', 'madeBy', 'removedShot'] as const;

/** The fields that tell how a generation ended: they change together, whoever writes them. */
export const OUTCOME_FIELDS: ReadonlySet<string> = new Set([
  'status',
  'errorMessage',
  'resultDuration',
  'analysis',
  'orderedFrom',
  'madeFrom',
  'madeBy',
  ...Object.values(AI_RESULT_FIELDS),
]);

/** What a node has made: an address, or a text. */
export function nodeResult(type: string | undefined, data: Record<string, unknown>): unknown {
  const field = ownValue<string>(AI_RESULT_FIELDS, type);
  return field && data[field];
}

/** Results that are texts. All others are addresses. */
const WRITTEN: readonly unknown[] = [
  'resultText',
  'generatedPrompt',
] satisfies (typeof AI_RESULT_FIELDS)[AiNodeType][];

/** The address of what a node has made; nothing for a text. */
export function madeMediumOf({ type, data = {} }: { type?: string; data?: Record<string, unknown> }) {
  const isWritten = WRITTEN.includes(ownValue<string>(AI_RESULT_FIELDS, type));
  return isWritten ? undefined : textOf(nodeResult(type, data))?.trim() || undefined;
}

/** Whether a node makes films, of whatever kind it is. */
export const makesFilms = (type: string | undefined) =>
  ownValue<string>(AI_RESULT_FIELDS, type) === 'resultVideoUrl';

export function nodeHasResult(type: string | undefined, data: Record<string, unknown>): boolean {
  return Boolean(nodeResult(type, data));
}

/** Whether somebody wants a medium made again. The node keeps it until the next is there. */
export function isSetBack({ type, data = {} }: { type?: string; data?: Record<string, unknown> }): boolean {
  return data.status === 'idle' && nodeHasResult(type, data);
}
