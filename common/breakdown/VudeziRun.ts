import type { VudeziGoal } from './goals';
import type { VudeziBrief } from './VudeziBrief';

/** The steps of a breakdown, in their order. The last one belongs to the goal "full". */
export const VUDEZI_STAGES = [
  'metadata',
  'scene-probe',
  'extract-frames',
  'transcribe',
  'batch-analysis',
  'synthesis',
  'brief-synthesis',
] as const;
export type VudeziStage = (typeof VUDEZI_STAGES)[number];

/** The code of a refused start: the film speaks, and there is no model that recognises speech. */
export const NO_SPEECH_MODEL = 'NO_SPEECH_MODEL';

export interface VudeziStartRequest {
  videoPath: string;
  goals?: readonly VudeziGoal[];
  /** Looks at the frames; that of the settings when absent. */
  model?: string;
  source?: 'wizard' | 'tool';
  /** "auto", the default, sends long films to the background. */
  runMode?: 'auto' | 'background' | 'foreground';
}

export interface VudeziProgress {
  stage: VudeziStage | 'done';
  /** Whole per cent. */
  progress: number;
  message: string;
  /** All that the model has written for this step so far. */
  streamText?: string;
  batchIndex?: number;
  batchTotal?: number;
  /** What failed on the way; the run goes on. */
  failures?: string[];
}

/** What a breakdown leaves. */
export interface VudeziReport {
  reportPath: string;
  reportUrl: string;
  reportMarkdown: string;
  /** Pictures of the first seconds, with the goal "hook". */
  hookFrameUrls: string[];
  /** What the report could not take into account. */
  limitations?: string;
  brief?: VudeziBrief;
  /** Of a run in the background, or one that was recorded. */
  videoPath?: string;
  videoName?: string;
}

/** A stored breakdown with a brief, from which a project can be made. */
export interface VudeziImportableTask {
  taskId: string;
  videoName: string;
  durationSec: number;
  /** Milliseconds. */
  completedAt: number;
  hasBrief: true;
  videoPath?: string;
}
