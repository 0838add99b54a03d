import { textOf } from '../json';
import type { BackgroundTask } from './BackgroundTask';

const SEGMENT_TOOL_KINDS = ['motion-replicate', 'ai-video-edit', 'quorvel-studio'] as const;
export type SegmentToolKind = (typeof SEGMENT_TOOL_KINDS)[number];

/** The place of a task among those that make one long film piece by piece. */
export interface SegmentBatchInfo {
  batchId: string;
  /** From 0. */
  segmentIndex: number;
  segmentTotal: number;
  /** Seconds of the source video. */
  segmentStart: number;
  segmentEnd: number;
  /** Whether the window joins the pieces by itself when all are there. */
  autoMerge: boolean;
  segmentLabel: string;
  toolKind: SegmentToolKind;
}

/** Nothing for a task that stands alone. */
export function readSegmentBatchInfo({ args }: Pick<BackgroundTask, 'args'>): SegmentBatchInfo | undefined {
  const batchId = textOf(args.batchId);
  const toolKind = SEGMENT_TOOL_KINDS.find((kind) => kind === args.toolKind);
  if (!batchId || !toolKind) return undefined;
  const number = (value: unknown, fallback: number) => {
    const read = Number(value ?? fallback);
    return Number.isFinite(read) ? read : fallback;
  };
  return {
    batchId,
    segmentIndex: number(args.segmentIndex, 0),
    segmentTotal: number(args.segmentTotal, 1),
    segmentStart: number(args.segmentStart, 0),
    segmentEnd: number(args.segmentEnd, 0),
    autoMerge: Boolean(args.autoMerge),
    segmentLabel: textOf(args.segmentLabel) ?? '',
    toolKind,
  };
}
