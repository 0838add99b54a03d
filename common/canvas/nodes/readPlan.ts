import { multiDialogueOrderOf, parseDialogueScript } from '../../generation/dialogue/multiDialogue';
import type { LtxDirectorTimeline } from '../../generation/director/timeline';
import { withMediaOfMode } from '../../generation/studio/withMediaOfMode';
import type { CanvasNodeData } from './data';
import { normalizeNodeData } from './normalizeNodeData';

/** A piece on a track of a film, with whatever makes it look or sound otherwise. Times are in seconds. */
export interface PlannedPart {
  at: number;
  length: number;
  [field: string]: unknown;
}

/**
 * What makes the film of a timeline or of a studio, or a dialogue, another one. Names, waves and whatever else editors keep
 * for themselves are no part of it.
 */
export interface Plan {
  words: string;
  seconds?: number;
  size?: string;
  /** Addresses. */
  files: string[];
  parts?: PlannedPart[];
  settings?: Record<string, unknown>;
}

const READERS = { ltxDirector: readTimeline, quorvelStudio: readStudio, aiMultiDialogue: readDialogue };
export type PlannedKind = keyof typeof READERS;

export function readPlan(kind: PlannedKind, data: Record<string, unknown>): Plan {
  return (READERS[kind] as (data: unknown) => Plan)(normalizeNodeData(kind, data));
}

/** The parts of a film that ends after so many seconds: what lies further out is neither seen nor heard. */
export function partsWithin(
  parts: readonly PlannedPart[],
  seconds = Number.POSITIVE_INFINITY,
): PlannedPart[] {
  return parts
    .filter(({ at }) => at < seconds)
    .map((part) => ({ ...part, length: Math.min(part.length, seconds - part.at) }));
}

function readTimeline(data: CanvasNodeData['ltxDirector']): Plan {
  const { timelineData, frame_rate, resize_method, custom_width: width, custom_height: height } = data;
  const { segments, audioSegments, motionSegments, global_prompt, inpaint_audio } = timelineData;
  const seconds = data.end_second;
  const tracks = [segments, audioSegments, motionSegments].flatMap((track) =>
    track.map((segment) => readSegment(segment, frame_rate)).toSorted((a, b) => a.at - b.at),
  );
  const parts = partsWithin(tracks, seconds);
  return {
    words: global_prompt.trim(),
    seconds,
    ...(width > 0 && height > 0 && { size: `${width}x${height}` }),
    files: parts.flatMap(({ file }) => (typeof file === 'string' ? file : [])),
    parts,
    settings: { frameRate: frame_rate, resize: resize_method, inpaintAudio: inpaint_audio },
  };
}

type Track = 'segments' | 'audioSegments' | 'motionSegments';

function readSegment(segment: LtxDirectorTimeline[Track][number], frameRate: number): PlannedPart {
  const { type, start, length, prompt, assetUrl, trimStart, isEndFrame, guideStrength } = segment;
  const { videoStrength, videoAttentionStrength } = segment;
  return {
    type,
    at: start / frameRate,
    length: length / frameRate,
    prompt: typeof prompt === 'string' ? prompt.trim() : undefined,
    // A text that was a picture once may still name its file.
    file: (type !== 'text' && assetUrl) || undefined,
    from: Number(trimStart) / frameRate || undefined,
    isEndFrame: isEndFrame || undefined,
    // Full strength is what it has when nobody says otherwise.
    strength: guideStrength === 1 ? undefined : guideStrength,
    videoStrength,
    videoAttentionStrength,
  };
}

function readStudio(data: CanvasNodeData['quorvelStudio']): Plan {
  const { mode, prompt, negativePrompt, useDefaultNeg, width, height, length, fps, refMaxSize, ...media } =
    withMediaOfMode(data);
  const files = [media.source, media.referenceVideo, ...media.images].map((slot) => slot?.assetUrl ?? '');
  const pieces = media.sourceSegments?.flatMap(({ start, end, enabled }) => (enabled ? [[start, end]] : []));
  return {
    words: prompt.trim(),
    seconds: length / fps,
    size: `${width}x${height}`,
    files,
    settings: { mode, avoid: useDefaultNeg ? '' : negativePrompt.trim(), fps, refMaxSize, files, pieces },
  };
}

function readDialogue(data: CanvasNodeData['aiMultiDialogue']): Plan {
  const lines = parseDialogueScript(data.scriptText);
  const files = multiDialogueOrderOf(data).audioPaths;
  return {
    words: lines.map(({ speakerIndex, line }) => `[s${speakerIndex}] ${line}`).join('\n'),
    files,
    settings: { files },
  };
}
