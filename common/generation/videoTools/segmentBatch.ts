import { isPlainObject, isSame, textOf } from '../../json';
import { formatMinutesSeconds } from '../../text';
import { SOURCE_SEGMENT_TOLERANCE_SECONDS } from '../studio/sourceSegments';

// A source video longer than a tool takes is worked on in pieces, one task each, and joined at the end.

const SEGMENT_TOOL_KINDS = ['motion-replicate', 'ai-video-edit', 'quorvel-studio'] as const;
export type SegmentToolKind = (typeof SEGMENT_TOOL_KINDS)[number];

/** The shortest piece that is cut out of a film. */
export const MIN_SEGMENT_SEC = 1;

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
  /** What the whole film is made of; the tool windows tell by it what belongs together. */
  wish?: SegmentBatchWish;
}

/** Source, picture, settings and borders: parts are added to a long film only for the same. */
export interface SegmentBatchWish {
  videoPath: string;
  imagePath: string;
  /** Where the parts begin, in seconds of the source, and where the last one ends. */
  borders: number[];
  settings: Record<string, unknown>;
}

export function segmentBatchWish(request: {
  videoPath: string;
  imagePath: string;
  segments: readonly { start: number; end: number }[];
  batchId?: string;
  autoMerge?: boolean;
}): SegmentBatchWish {
  const { videoPath, imagePath, segments, batchId: _, autoMerge: __, ...settings } = request;
  const borders = [...segments.map(({ start }) => start), segments.at(-1)?.end ?? 0];
  return { videoPath, imagePath, borders, settings };
}

/** Whether two long films are made of the same. The length that is asked for is that of a film in one piece. */
export function isSameSegmentWish(one: SegmentBatchWish | undefined, other: SegmentBatchWish): boolean {
  const withoutTime = (wish: SegmentBatchWish) => ({
    ...wish,
    settings: { ...wish.settings, time: undefined },
  });
  return one !== undefined && isSame(withoutTime(one), withoutTime(other));
}

/** Nothing for a task that stands alone. */
export function readSegmentBatchInfo({
  args,
}: {
  args: Record<string, unknown>;
}): SegmentBatchInfo | undefined {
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
    ...(isPlainObject(args.wish) && { wish: args.wish as unknown as SegmentBatchWish }),
  };
}

/** Whether a source must be cut before the tool takes it. */
export function needsSegmentation(seconds: number, longestSegment: number): boolean {
  return seconds > longestSegment;
}

/** What is wrong with the length of a piece, in words for the user. A piece may end at a cut right behind its limit. */
export function checkSegmentDuration(seconds: number, longest: number): string | undefined {
  if (seconds > longest + SOURCE_SEGMENT_TOLERANCE_SECONDS) return `片段时长不能超过 ${longest} 秒`;
  return seconds < MIN_SEGMENT_SEC ? `片段时长不能少于 ${MIN_SEGMENT_SEC} 秒` : undefined;
}

/** The pieces to make. Each keeps its place in the plan, by which it finds its way into the joined film. */
export function enabledSegmentsWithIndex<Segment extends { enabled: boolean }>(segments: readonly Segment[]) {
  return segments.map((segment, index) => ({ ...segment, index })).filter(({ enabled }) => enabled);
}

/** As "0:00–1:05". */
export function formatSegmentRange(start: number, end: number): string {
  return `${formatMinutesSeconds(start)}–${formatMinutesSeconds(end)}`;
}

interface SegmentTask {
  segmentBatch?: Pick<SegmentBatchInfo, 'batchId' | 'segmentIndex'>;
  status: string;
  createdAt: number;
  updatedAt?: number;
}

/** The newest task of each piece, in the order of the film: a piece that is made again replaces its earlier task. */
export function latestSegmentTasks<Task extends SegmentTask>(
  tasks: readonly Task[],
  batchId: string,
): Task[] {
  const timeOf = ({ updatedAt, createdAt }: SegmentTask) => updatedAt ?? createdAt;
  const latest = new Map<number, Task>();
  for (const task of tasks) {
    if (task.segmentBatch?.batchId !== batchId) continue;
    const { segmentIndex } = task.segmentBatch;
    const known = latest.get(segmentIndex);
    if (!known || timeOf(task) >= timeOf(known)) latest.set(segmentIndex, task);
  }
  return [...latest].toSorted(([a], [b]) => a - b).map(([, task]) => task);
}

/**
 * How many pieces make the whole film, by the newest task of each. One that is made again belongs to the same film, and so
 * does one that was switched off at first.
 */
export function segmentTotalOf(
  latestTasks: readonly { segmentBatch?: Pick<SegmentBatchInfo, 'segmentIndex' | 'segmentTotal'> }[],
  addedIndexes: readonly number[] = [],
): number {
  const known = latestTasks.flatMap(({ segmentBatch }) => segmentBatch ?? []);
  const indexes = new Set([...known.map(({ segmentIndex }) => segmentIndex), ...addedIndexes]);
  return Math.max(indexes.size, ...known.map(({ segmentTotal }) => segmentTotal));
}

/** Whether the window may join the pieces by itself now. */
export function isSegmentBatchReadyToMerge(
  latestTasks: readonly Pick<SegmentTask, 'status'>[],
  segmentTotal: number,
  autoMerge: boolean,
): boolean {
  const isWhole = latestTasks.length === segmentTotal;
  return autoMerge && isWhole && latestTasks.every(({ status }) => status === 'completed');
}
