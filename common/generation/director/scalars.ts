import { z } from 'zod';
import { fieldsThatFit } from '../../json';
import { LAST_FRAME, type LtxDirectorTimeline } from './timeline';

export const DIRECTOR_DISPLAY_MODES = ['frames', 'seconds'] as const;
export const LTX_RESIZE_METHODS = [
  'maintain aspect ratio',
  'stretch to fit',
  'pad',
  'pad green',
  'crop',
] as const;

/** What the two numbers that people type may be. */
export const LTX_SCALAR_LIMITS = {
  duration_seconds: { min: 0.1, max: 1000, step: 0.01 },
  frame_rate: { min: 1, max: 240, step: 1 },
} as const;

/** The settings of the whole film, as the remote workflow names them. Other keys are dropped. */
export const ltxDirectorScalarsSchema = z.object({
  start_second: z.number().min(0),
  end_second: z.number(),
  duration_seconds: z.number().positive().max(LAST_FRAME),
  start_frame: z.number().min(0),
  end_frame: z.number(),
  duration_frames: z.number().min(1).max(LAST_FRAME),
  frame_rate: z.number().positive().max(1000),
  display_mode: z.enum(DIRECTOR_DISPLAY_MODES),
  epsilon: z.number(),
  /** Pixels; 0 where the project decides. */
  custom_width: z.number(),
  custom_height: z.number(),
  resize_method: z.enum(LTX_RESIZE_METHODS),
  divisible_by: z.number(),
  img_compression: z.number(),
  use_custom_audio: z.boolean(),
  use_custom_motion: z.boolean(),
  override_audio: z.boolean(),
});
export type LtxDirectorScalars = z.infer<typeof ltxDirectorScalarsSchema>;

export function defaultDirectorScalars(): LtxDirectorScalars {
  return {
    start_second: 0,
    end_second: 5,
    duration_seconds: 5,
    start_frame: 0,
    end_frame: 120,
    duration_frames: 120,
    frame_rate: 24,
    display_mode: 'seconds',
    epsilon: 0.001,
    custom_width: 0,
    custom_height: 0,
    resize_method: 'maintain aspect ratio',
    divisible_by: 32,
    img_compression: 18,
    use_custom_audio: false,
    use_custom_motion: true,
    override_audio: false,
  };
}

/** The settings among a node's stored data; each that is missing or unreadable takes its default. */
export function normalizeDirectorScalars(data: unknown): LtxDirectorScalars {
  const stored = fieldsThatFit(ltxDirectorScalarsSchema.shape, data);
  const scalars = { ...defaultDirectorScalars(), ...stored };
  // Agents say how long a film is in one way only.
  if (stored.duration_frames === undefined) {
    return setDirectorDurationSeconds(scalars, scalars.duration_seconds);
  }
  return stored.duration_seconds === undefined
    ? setDirectorDurationFrames(scalars, scalars.duration_frames)
    : withDirectorEndFields(scalars);
}

/** The settings alone, as they stand in the node. */
export function directorScalarsOf(data: LtxDirectorScalars): LtxDirectorScalars {
  const names = Object.keys(ltxDirectorScalarsSchema.shape) as (keyof LtxDirectorScalars)[];
  return Object.fromEntries(names.map((name) => [name, data[name]])) as LtxDirectorScalars;
}

export function withDirectorEndFields<Scalars extends LtxDirectorScalars>(scalars: Scalars): Scalars {
  return {
    ...scalars,
    end_frame: scalars.start_frame + scalars.duration_frames,
    end_second: threeDecimals(scalars.start_second + scalars.duration_seconds),
  };
}

export function setDirectorDurationSeconds<Scalars extends LtxDirectorScalars>(
  scalars: Scalars,
  seconds: number,
): Scalars {
  return withDirectorEndFields({
    ...scalars,
    duration_seconds: seconds,
    duration_frames: wholeFrames(seconds * scalars.frame_rate),
  });
}

export function setDirectorDurationFrames<Scalars extends LtxDirectorScalars>(
  scalars: Scalars,
  frames: number,
): Scalars {
  const atLeastOne = Math.max(1, frames);
  return withDirectorEndFields({
    ...scalars,
    duration_frames: atLeastOne,
    duration_seconds: threeDecimals(atLeastOne / scalars.frame_rate),
  });
}

/** A film that was shorter now ends at this frame; one that was longer stays. */
export function extendDirectorDuration<Scalars extends LtxDirectorScalars>(
  scalars: Scalars,
  frames: number,
): Scalars {
  return frames > scalars.duration_frames ? setDirectorDurationFrames(scalars, frames) : scalars;
}

/** The normal range follows the settings, except while a part is being retaken. */
export function syncNormalRange(
  timeline: LtxDirectorTimeline,
  { start_frame, duration_frames }: LtxDirectorScalars,
): LtxDirectorTimeline {
  const isSame =
    timeline.normalStartFrame === start_frame && timeline.normalDurationFrames === duration_frames;
  if (timeline.retakeMode || isSame) return timeline;
  return { ...timeline, normalStartFrame: start_frame, normalDurationFrames: duration_frames };
}

/** No segment and no film is shorter than a frame. */
export function wholeFrames(frames: number): number {
  return Math.max(1, Math.round(frames));
}

function threeDecimals(value: number): number {
  return Math.round(value * 1000) / 1000;
}
