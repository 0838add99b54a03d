import { readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import type { Composition } from '../composition/Composition';
import type { PictureKind } from '../engine/Engine';

/** Frames a second as a fraction: 29.97 is 30000/1001. */
export interface FrameRate {
  frames: number;
  seconds: number;
}

export interface FrameRange {
  first: number;
  count: number;
}

export const QUALITIES = ['draft', 'standard', 'high'] as const;
export type Quality = (typeof QUALITIES)[number];
export const FORMATS = ['mp4', 'webm', 'mov', 'png-sequence'] as const;
export type Format = (typeof FORMATS)[number];

export interface RenderOrder {
  fps: number;
  quality: Quality;
  format: Format;
  /** The least number of browsers. */
  workers: number;
}

export interface RenderPlan extends RenderOrder {
  rate: FrameRate;
  frames: number;
  ranges: FrameRange[];
  processes: number;
  /** How many frames the browsers may be ahead of the film. */
  reach: number;
  picture: PictureKind;
  /** The film's time at a frame. */
  timeOf(frame: number): number;
}

/**
 * Ranges are short and dealt out in film order: one encoder then takes all frames in order with a small backlog,
 * slow scenes spread over all browsers, and the film does not depend on their number.
 */
const RANGE_FRAMES = { jpeg: 20, png: 10 };

/** What one browser with a page of 1920×1080 takes, measured with a video in it. */
const BROWSER_BYTES = 600e6;

const JPEG_QUALITY: Record<Quality, number> = { draft: 80, standard: 90, high: 95 };

/** More browsers than this are not worth their start for a film without videos that has few frames. */
const SHORT = { frames: 200, browsers: 2 };

export function planRender({ start, duration, media }: Composition, order: RenderOrder): RenderPlan {
  const rate = frameRate(order.fps);
  const frames = Math.max(1, Math.round((duration * rate.frames) / rate.seconds));
  const isClear = order.format === 'mov' || order.format === 'png-sequence';
  const picture: PictureKind = isClear
    ? { type: 'png' }
    : { type: 'jpeg', quality: JPEG_QUALITY[order.quality] };
  const length = RANGE_FRAMES[picture.type];
  const ranges = Array.from({ length: Math.ceil(frames / length) }, (_, index) => ({
    first: index * length,
    count: Math.min(length, frames - index * length),
  }));
  const isShort = frames <= SHORT.frames && media.every(({ kind }) => kind === 'audio');
  const useful = processesForMachine(isShort ? SHORT.browsers : undefined);
  const processes = Math.min(Math.max(order.workers, useful), ranges.length);
  return {
    ...order,
    rate,
    frames,
    ranges,
    processes,
    reach: (processes + 1) * length,
    picture,
    timeOf: (frame) => start + (frame * rate.seconds) / rate.frames,
  };
}

function frameRate(fps: number): FrameRate {
  if (Number.isInteger(fps)) return { frames: fps, seconds: 1 };
  // 23.976, 29.97 and 59.94 are short for whole rates slowed by a thousandth.
  const whole = Math.round(fps);
  const isSlowed = Math.abs((whole * 1000) / 1001 - fps) < 0.005;
  return isSlowed
    ? { frames: whole * 1000, seconds: 1001 }
    : { frames: Math.round(fps * 1000), seconds: 1000 };
}

/**
 * How many browsers this process may run side by side, by the cores and the memory that it is given.
 * `ZERAVURARUS_PROCESSES` settles it.
 */
export function processesForMachine(most = 8): number {
  const set = Number(process.env.ZERAVURARUS_PROCESSES);
  if (set >= 1) return Math.floor(set);
  // Each waits for its encoder and its disk now and then: with one for two cores some stood idle.
  const byCores = usableCores() * 0.75;
  const byMemory = (0.7 * process.availableMemory()) / BROWSER_BYTES;
  return Math.max(1, Math.floor(Math.min(byCores, byMemory, most)));
}

function usableCores(): number {
  const cores = availableParallelism();
  try {
    // A container may hold fewer cores than the machine has.
    const [quota, period] = readFileSync('/sys/fs/cgroup/cpu.max', 'utf8').split(' ').map(Number);
    return quota && period ? Math.min(cores, quota / period) : cores;
  } catch {
    return cores;
  }
}
