import { z } from 'zod';
import type { QuorvelStudioNodeData } from '../../canvas/nodes/data';
import { CANVAS_NODE_STATUSES } from '../../canvas/nodes/kinds';
import { fieldsThatFit } from '../../json';
import { QUORVEL_STUDIO_MODEL_ID } from '../../settings/models';
import { type AspectRatio, resolveVideoSize } from '../../visualSpec';
import { clampQuorvelFps, QUORVEL_DEFAULT_FPS, quorvelFramesFromSourceSeconds } from './frames';
import { compactImageSlots, QUORVEL_IMAGE_SLOT_COUNT } from './imageSlots';
import { QUORVEL_MODES, type QuorvelStudioMode } from './modes';
import { studioSettings } from './studioRequest';

const slot = z.object({
  assetUrl: z.string().min(1),
  kind: z.enum(['image', 'video']),
  fileName: z.string().optional().catch(undefined),
});
/** A slot that cannot be read is an empty one. */
const slotOrNull = slot.nullable().catch(null);

const storedFields = {
  ...studioSettings,
  label: z.string(),
  model: z.literal(QUORVEL_STUDIO_MODEL_ID),
  status: z.enum(CANVAS_NODE_STATUSES).exclude(['cancelled']),
  resultVideoUrl: z.string(),
  errorMessage: z.string(),
  source: slotOrNull,
  settingsSource: z.string(),
  referenceVideo: slotOrNull,
  sourceSegments: z
    .array(
      z.object({ start: z.number().min(0), end: z.number().positive(), enabled: z.boolean().catch(true) }),
    )
    .nullable(),
  images: z.array(slotOrNull),
  promptBeforeEnhance: z.string(),
  enhanceModel: z.string(),
};

export function defaultQuorvelStudioData(): QuorvelStudioNodeData {
  return {
    label: 'Quorvel Studio',
    model: QUORVEL_STUDIO_MODEL_ID,
    status: 'idle',
    resultVideoUrl: '',
    mode: 'v2v',
    prompt: '',
    negativePrompt: '',
    useDefaultNeg: true,
    width: 832,
    height: 480,
    length: 81,
    fps: QUORVEL_DEFAULT_FPS,
    refMaxSize: 848,
    batchSize: 1,
    source: null,
    referenceVideo: null,
    sourceSegments: null,
    images: compactImageSlots([]),
  };
}

/** Stored data in which every field can be relied on: what lies outside its bounds takes its default, alone. */
export function normalizeQuorvelStudioData(stored: unknown): QuorvelStudioNodeData {
  const data = { ...defaultQuorvelStudioData(), ...fieldsThatFit(storedFields, stored) };
  const images = Array.from({ length: QUORVEL_IMAGE_SLOT_COUNT }, (_, index) => data.images[index] ?? null);
  return { ...data, images };
}

/** The data of a new studio node; a scene it hangs under gives its text as the prompt. */
export function createQuorvelStudioData(options: {
  label: string;
  aspectRatio: AspectRatio;
  prompt?: string;
}): QuorvelStudioNodeData {
  const { width, height } = resolveVideoSize('720p', options.aspectRatio);
  return {
    ...defaultQuorvelStudioData(),
    label: options.label,
    width,
    height,
    prompt: options.prompt?.trim() ? options.prompt : '',
  };
}

/** What a source video that was just measured changes in its node: the film keeps its length, pace and frame. */
export function quorvelSettingsFromSource(
  mode: QuorvelStudioMode,
  probe: { durationSec: number; videoInfo?: { fps?: number; width?: number; height?: number } },
): Partial<Pick<QuorvelStudioNodeData, 'fps' | 'length' | 'width' | 'height'>> {
  if (!QUORVEL_MODES[mode].needs.source) return {};
  const { fps: measured = 0, width = 0, height = 0 } = probe.videoInfo ?? {};
  const fps = measured > 0 ? clampQuorvelFps(measured) : QUORVEL_DEFAULT_FPS;
  return {
    fps,
    length: quorvelFramesFromSourceSeconds(probe.durationSec, fps),
    ...(width > 0 && height > 0 && { width: Math.round(width), height: Math.round(height) }),
  };
}
