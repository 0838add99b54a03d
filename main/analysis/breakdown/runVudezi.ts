import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import {
  VUDEZI_VISION_BATCH_SIZE,
  type VudeziBrief,
  type VudeziGoal,
  type VudeziProgress,
  type VudeziStage,
} from '../../../common/breakdown';
import { getAgentDefinition } from '../../../common/instructions';
import { explainTaskError } from '../../../common/tasks';
import { findModelFor } from '../../generation';
import { explainFailure, translateMain } from '../../requests';
import { ServiceLocked, type TaskRunContext } from '../../tasks';
import { type AskModels, askModels, type VudeziAnswers, type VudeziModels } from './askModels';
import type { VudeziFrame } from './frames/drawFrames';
import { buildSynthesisUserPrompt, buildVisionUserPrompt, joinVudeziLimitations } from './prompts';
import { withScratchFolder } from './scratchFolder';
import { studyFilm } from './studyFilm';
import { persistRun } from './vudeziRunStore';
import { writeBrief } from './writeBrief';

export interface VudeziRunRequest {
  /** Names the stored run: the id of its session or task. */
  id: string;
  videoPath: string;
  goals: readonly VudeziGoal[];
  /** Looks at the frames; that of the settings when absent. */
  model?: string;
  /** The account whose gateway knows that model; "" for the user's own gateway. */
  modelOf?: string;
  source: 'wizard' | 'tool';
  signal: AbortSignal;
  onProgress(event: VudeziProgress): void;
  /** What an earlier attempt was answered: it is not asked again. */
  answers?: VudeziAnswers;
  /** Hears all that was answered so far. */
  remember?(answers: VudeziAnswers): void;
  /** Of a task, which waits until somebody has signed in again. */
  wait?: TaskRunContext['wait'];
}

export interface VudeziRunResult {
  persistDir: string;
  reportPath: string;
  reportMarkdown: string;
  hookFramePaths: string[];
  limitations?: string;
  brief?: VudeziBrief;
  briefPath?: string;
  videoName: string;
  /** Seconds. */
  durationSec: number;
  /** Where something is missing: what whoever asks for the same again need not pay for. */
  answersToKeep?: VudeziAnswers;
}

/** How far a run is when a step begins, in per cent. */
const STAGE_PROGRESS: Record<VudeziStage, number> = {
  metadata: 5,
  'scene-probe': 12,
  'extract-frames': 20,
  transcribe: 45,
  'batch-analysis': 55,
  synthesis: 88,
  'brief-synthesis': 94,
};
const WHILE_WRITING = 2;

/**
 * Takes a film apart: looks at its frames, hears what is said, and has a report written of it, with a brief where the
 * goals ask for one. Nothing of a run that fails or is cancelled stays.
 */
export function runVudezi(request: VudeziRunRequest): Promise<VudeziRunResult> {
  return withScratchFolder((folder) => new VudeziRun(request, folder).run());
}

/** The models that look and write. Throws what to do when there are none. */
export async function findVudeziModels(named: string | undefined): Promise<VudeziModels> {
  const chat = await findModelFor('chatModel', undefined);
  const vision = (await findModelFor('visionModel', named)) || chat;
  if (!vision) throw new Error(translateMain('vudezi.noVisionModel'));
  return { vision, chat: chat || vision };
}

/** Whether nothing more can be asked until somebody has signed in, or given another key. */
function isLockedOut(error: unknown): boolean {
  return error instanceof ServiceLocked || (error as { status?: unknown }).status === 401;
}

function reasonOf(error: unknown): string {
  return explainTaskError(explainFailure(error), translateMain);
}

class VudeziRun {
  private readonly limitations: string[] = [];
  private readonly failures: string[] = [];

  constructor(
    private readonly request: VudeziRunRequest,
    private readonly folder: string,
  ) {}

  async run(): Promise<VudeziRunResult> {
    const { videoPath, goals, model, source, signal, id } = this.request;
    const { modelOf: modelsOf, remember, wait } = this.request;
    const ask = askModels({
      signal,
      findModels: (isOtherGateway) => findVudeziModels(isOtherGateway ? undefined : model),
      modelsOf,
      earlier: await this.answersOfThisFilm(),
      remember,
      wait,
    });
    // Without a gateway every frame would be drawn in vain.
    await ask.begin();

    const study = await studyFilm(videoPath, {
      goals,
      folder: this.folder,
      signal,
      enter: (stage) => this.enter(stage),
    });
    const { videoInfo, frames } = study;
    const { duration } = videoInfo;
    this.limitations.push(...study.limitations);

    const analyses = await this.lookAt(frames, duration, ask);

    this.enter('synthesis');
    const videoName = basename(videoPath);
    const facts = { goals, fileName: videoName, analyses, limitations: this.limitations };
    const material = buildSynthesisUserPrompt({ ...study, ...facts });
    const instructions = getAgentDefinition('video-vudezi-synthesis').defaultInstructions;
    const reportMarkdown = await ask.write('report', instructions, material, (streamText) =>
      this.tell('synthesis', { message: translateMain('vudezi.writingReport'), streamText }),
    );

    let brief: VudeziBrief | undefined;
    if (goals.includes('full')) {
      this.enter('brief-synthesis');
      const written = await writeBrief(
        { videoInfo, videoName, reportMarkdown, limitations: this.limitations },
        ask,
        (streamText) =>
          this.tell('brief-synthesis', { message: translateMain('vudezi.writingBrief'), streamText }),
      ).catch((error) => {
        // A task can be tried again from here. Of any other run the user has the report at least.
        if (signal.aborted || wait) throw error;
        return { fault: reasonOf(error) };
      });
      if ('brief' in written) brief = written.brief;
      else this.limitations.push(translateMain('vudezi.noBrief', { reason: written.fault }));
    }

    signal.throwIfAborted();
    const meta = { videoPath, videoName, durationSec: duration, goals, source };
    const kept = await persistRun({ id, reportMarkdown, brief, hookFramePaths: study.hookFrames, meta });
    this.request.onProgress({ stage: 'done', progress: 100, message: translateMain('vudezi.done') });
    return {
      ...kept,
      reportMarkdown,
      limitations: joinVudeziLimitations(this.limitations),
      brief,
      videoName,
      durationSec: duration,
      answersToKeep: this.answersToKeep(ask.answers, goals.includes('full') && !brief),
    };
  }

  /** A hole is filled, and a missing brief written, without all the rest. */
  private answersToKeep(answers: VudeziAnswers, lacksBrief: boolean): VudeziAnswers | undefined {
    const hasHoles = this.failures.length > 0;
    if (!hasHoles && !lacksBrief) return undefined;
    const { brief: _brief, 'brief again': _again, ...withoutBrief } = answers;
    const { report: _report, ...looks } = withoutBrief;
    return hasHoles ? looks : withoutBrief;
  }

  /** Another film may lie under the same name by now. */
  private async answersOfThisFilm(): Promise<VudeziAnswers> {
    const { size, mtimeMs } = await stat(this.request.videoPath);
    const film = `${size} bytes of ${mtimeMs}`;
    const { answers } = this.request;
    return answers?.film === film ? answers : { film };
  }

  /** What the vision model says of the frames, ten at a time. A batch that fails leaves a hole, unless all do. */
  private async lookAt(frames: readonly VudeziFrame[], duration: number, ask: AskModels): Promise<string[]> {
    const total = Math.ceil(frames.length / VUDEZI_VISION_BATCH_SIZE);
    const analyses: string[] = [];
    let last: unknown;
    for (let index = 1; index <= total; index++) {
      const batch = frames.slice((index - 1) * VUDEZI_VISION_BATCH_SIZE, index * VUDEZI_VISION_BATCH_SIZE);
      const facts = {
        progress: STAGE_PROGRESS['batch-analysis'] + Math.min(30, Math.round((index / total) * 30)),
        message: `${translateMain('vudezi.batch', { index, total })}…`,
        batchIndex: index,
        batchTotal: total,
      };
      this.tell('batch-analysis', facts);
      try {
        const prompt = buildVisionUserPrompt(index, batch, duration);
        const files = batch.map(({ path }) => path);
        const text = await ask.look(`batch ${index}/${total}`, files, prompt, (streamText) =>
          this.tell('batch-analysis', { ...facts, streamText }),
        );
        analyses.push(text);
      } catch (error) {
        this.request.signal.throwIfAborted();
        // No other batch would get an answer either.
        if (isLockedOut(error)) throw error;
        last = error;
        const reason = reasonOf(error);
        this.failures.push(translateMain('vudezi.batchFailed', { index, reason }));
        analyses.push(`> 本批视觉分析失败：${reason}`);
      }
    }
    // A report of nothing would be made up.
    if (total > 0 && this.failures.length === total) throw last;
    this.limitations.push(...this.failures);
    return analyses;
  }

  private enter(stage: VudeziStage): void {
    this.request.signal.throwIfAborted();
    const message = `${translateMain(`vudezi.stage.${stage}`)}…`;
    this.tell(stage, { progress: STAGE_PROGRESS[stage], message });
  }

  private tell(
    stage: VudeziStage,
    event: Omit<VudeziProgress, 'stage' | 'progress'> & { progress?: number },
  ) {
    const progress = STAGE_PROGRESS[stage] + WHILE_WRITING;
    this.request.onProgress({ progress, ...event, stage, failures: [...this.failures] });
  }
}
