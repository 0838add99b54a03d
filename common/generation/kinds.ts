// One row for each kind of media job. Everything that must know a kind asks this table: the task list, the guard
// against a second paid order for a node, and whoever writes a finished job's result into its node.

/** What a finished job can leave in its node. */
export interface NodeResultFields {
  resultImageUrl?: string;
  resultVideoUrl?: string;
  resultAudioPath?: string;
  /** Seconds. */
  resultDuration?: number;
  resultText?: string;
  generatedPrompt?: string;
  analysis?: string;
}

/** The events of the windows' canvas by which some nodes come home. */
export type NodeEvent =
  | 'onAiVideoPatched'
  | 'onAiSfxPatched'
  | 'onAiVoiceClonePatched'
  | 'onAiMultiDialoguePatched'
  | 'onAiAudioPatched';

interface GenerationKind {
  /** How a task without a label of its own is listed. */
  label: string;
  /** Answers a second order for a node while the first is under way: two would be paid twice. */
  busyText?: string;
  /** Where the result goes; left out by a kind that no node orders. */
  node?: {
    types: readonly string[];
    /** The fields that the result of a completed task fills; nothing when it has made nothing. */
    fieldsOf(result: Record<string, unknown>): NodeResultFields | undefined;
    /** How windows hear of the result; without one, by the list of the queue. */
    event?: NodeEvent;
  };
  /** A remote service works on it in its own time: after time ran out the job can be asked for again. */
  isRemoteJob?: true;
}

/** In the order of the task list's filters. */
export const GENERATION_KINDS = {
  'generate-image': {
    label: 'AI Image',
    busyText: '该节点已有进行中的图片任务',
    node: { types: ['aiImage'], fieldsOf: fileIn('resultImageUrl') },
  },
  'generate-text': {
    label: 'AI Text',
    busyText: '该节点已有进行中的文本任务',
    node: { types: ['aiText'], fieldsOf: ({ text }) => (isFilled(text) ? { resultText: text } : undefined) },
  },
  'generate-reverse-prompt': {
    label: '图片反推',
    busyText: '该节点已有进行中的反推任务',
    node: {
      types: ['imageReversePrompt'],
      fieldsOf: ({ prompt, analysis }) =>
        isFilled(prompt) ? { generatedPrompt: prompt, ...(isFilled(analysis) && { analysis }) } : undefined,
    },
  },
  'generate-audio': {
    label: 'AI Audio',
    busyText: '该节点已有进行中的音频任务',
    node: { types: ['aiAudio'], fieldsOf: soundOf },
  },
  'generate-ai-music': {
    label: 'AI Music',
    busyText: '该节点已有进行中的 AI 音乐任务',
    node: { types: ['aiMusic'], fieldsOf: soundOf, event: 'onAiAudioPatched' },
    isRemoteJob: true,
  },
  'generate-sfx': {
    label: 'Sound Effect',
    busyText: '该节点已有进行中的音效任务',
    node: { types: ['aiSfx'], fieldsOf: soundOf, event: 'onAiSfxPatched' },
    isRemoteJob: true,
  },
  'generate-voice-clone': {
    label: '声音克隆',
    busyText: '该节点已有进行中的声音克隆任务',
    node: { types: ['aiVoiceClone'], fieldsOf: soundOf, event: 'onAiVoiceClonePatched' },
    isRemoteJob: true,
  },
  'generate-multi-dialogue': {
    label: '多角色对话',
    busyText: '该节点已有进行中的多角色对话任务',
    node: { types: ['aiMultiDialogue'], fieldsOf: soundOf, event: 'onAiMultiDialoguePatched' },
    isRemoteJob: true,
  },
  'generate-video': {
    label: 'Video',
    busyText: '该节点已有进行中的视频任务',
    node: {
      types: ['aiVideo', 'digitalHuman', 'aiVideoUpscale', 'ltxDirector', 'quorvelStudio'],
      fieldsOf: withLength(fileIn('resultVideoUrl')),
      event: 'onAiVideoPatched',
    },
    isRemoteJob: true,
  },
  'video-vudezi': { label: '视频拉片' },
} satisfies Record<string, GenerationKind>;

export type MediaTaskType = keyof typeof GENERATION_KINDS;

/** The types that share the media slots, in the order of the task list's filters. */
export const MEDIA_TASK_TYPES = Object.keys(GENERATION_KINDS) as MediaTaskType[];

/** The row of a media job; nothing for every other task. */
export function generationKindOf(type: string): GenerationKind | undefined {
  return Object.hasOwn(GENERATION_KINDS, type) ? GENERATION_KINDS[type as MediaTaskType] : undefined;
}

/** Every event by which a node comes home. */
export const NODE_EVENTS = MEDIA_TASK_TYPES.flatMap((type) => generationKindOf(type)?.node?.event ?? []);

/** The types whose jobs a remote service works on in its own time. */
export const CANVAS_PATCH_TASK_TYPES = MEDIA_TASK_TYPES.filter((type) => generationKindOf(type)?.isRemoteJob);

function fileIn(field: 'resultImageUrl' | 'resultVideoUrl' | 'resultAudioPath') {
  return (result: Record<string, unknown>): NodeResultFields | undefined => {
    const [file] = Array.isArray(result.paths) ? result.paths : [];
    return isFilled(file) ? { [field]: file } : undefined;
  };
}

type ReadFields = (result: Record<string, unknown>) => NodeResultFields | undefined;

function soundOf(result: Record<string, unknown>): NodeResultFields | undefined {
  return withLength(fileIn('resultAudioPath'))(result);
}

/** With its length, where that was measured. */
function withLength(read: ReadFields): ReadFields {
  return (result) => {
    const file = read(result);
    const { duration } = result;
    const isMeasured = typeof duration === 'number' && duration > 0;
    return file && { ...file, ...(isMeasured && { resultDuration: duration }) };
  };
}

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
