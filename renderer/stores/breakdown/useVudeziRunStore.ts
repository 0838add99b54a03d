import { create } from 'zustand';
import type { EventPayload } from '../../../bridge';
import {
  NO_SPEECH_MODEL,
  type VudeziImportableTask,
  type VudeziStage,
  type VudeziStartRequest,
} from '../../../common/breakdown';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { fieldsOf, useVideoVudeziToolStore } from './useVideoVudeziToolStore';

/** "foreground" streams to this window, "submitted" goes on in the background, without it. */
export type VudeziRunStatus = 'idle' | 'starting' | 'foreground' | 'submitted' | 'done' | 'error';

interface VudeziRunFacts {
  status: VudeziRunStatus;
  /** The film that is, or was, taken apart. */
  videoPath: string | null;
  /** Of a run in the foreground. */
  sessionId: string | null;
  /** Of a run in the background, or of the task that a report was loaded from or saved to. */
  taskId: string | null;
  /** The task that keeps this report for later projects. */
  savedImportTaskId: string | null;
  stage: VudeziStage | null;
  /** Per cent. */
  progress: number;
  progressMessage: string;
  /** What the model has written for this step so far. */
  streamText: string;
  /** What failed on the way; the run goes on. */
  failures: readonly string[];
  error: string;
  /** A film that speaks was refused for want of a speech model. */
  needsSpeechModel: boolean;
  reportMarkdown: string;
  hookFrameUrls: readonly string[];
  limitations: string;
  /** Whether a project can be made after it. */
  hasBrief: boolean;
}

interface VudeziRun extends VudeziRunFacts {
  reset(): void;
  /** Never fails: `error` tells why a run has not begun. */
  start(request: VudeziStartRequest): Promise<void>;
  /** Also one that is still being started. Throws only when it cannot be asked for. */
  cancel(): Promise<void>;
  /** Shows the report of a task, and its film where it is still there. Throws why there is none. */
  loadReportByTaskId(taskId: string): Promise<void>;
  /** The stored breakdowns with a brief, newest first. */
  listImportable(): Promise<VudeziImportableTask[]>;
  /** Answers the id of the task. */
  saveToTask(): Promise<string>;
  /** What keeps a run from starting, or from ending by a press. */
  fail(error: string): void;
  openMemoryMediaTasks(): Promise<void>;
}

type ProgressEvent = EventPayload<'vudezi:onProgress'>;

const NO_RUN: VudeziRunFacts = {
  status: 'idle',
  videoPath: null,
  sessionId: null,
  taskId: null,
  savedImportTaskId: null,
  stage: null,
  progress: 0,
  progressMessage: '',
  streamText: '',
  failures: [],
  error: '',
  needsSpeechModel: false,
  reportMarkdown: '',
  hookFrameUrls: [],
  limitations: '',
  hasBrief: false,
};

/** Whether a run belongs to this window now: its film and its report must stay. */
export function isVudeziRunning({ status }: Pick<VudeziRunFacts, 'status'>): boolean {
  return status === 'starting' || status === 'foreground';
}

/** The one breakdown of this window. */
export const useVudeziRunStore = create<VudeziRun>()((set, get) => {
  /** Counts the runs, so that the answer to an earlier one is known as such. */
  let turn = 0;
  let stopListening = () => {};

  function leave(): number {
    stopListening();
    stopListening = () => {};
    return ++turn;
  }

  async function follow(event: ProgressEvent): Promise<void> {
    if (event.stage === 'error') {
      leave();
      return set({ status: 'error', error: event.error || event.message });
    }
    set({
      progress: event.progress,
      progressMessage: event.message,
      ...(event.stage !== 'done' && { stage: event.stage }),
      ...(event.streamText !== undefined && { streamText: event.streamText }),
      ...(event.failures && { failures: event.failures }),
    });
    if (event.stage !== 'done' || !event.reportUrl) return;
    const { sessionId, reportMarkdown, hookFrameUrls = [], limitations = '', brief } = event;
    const own = leave();
    try {
      const { getVudeziReport } = useVideoVudeziToolStore.getState();
      const text = reportMarkdown ?? (await getVudeziReport({ sessionId })).reportMarkdown;
      if (own !== turn) return;
      set({
        status: 'done',
        progress: 100,
        reportMarkdown: text,
        hookFrameUrls,
        limitations,
        hasBrief: !!brief,
      });
    } catch (error) {
      if (own === turn) set({ status: 'error', error: messageOf(error, t('vudezi.notLoaded')) });
    }
  }

  return {
    ...NO_RUN,

    reset() {
      leave();
      set(NO_RUN);
    },

    async start(request) {
      const own = leave();
      useVideoVudeziToolStore.getState().keepVideo();
      set({
        ...NO_RUN,
        status: 'starting',
        videoPath: request.videoPath,
        progressMessage: t('vudezi.starting'),
      });
      // A run that fails at once has ended before its id is known here.
      const early: ProgressEvent[] = [];
      let hear = (event: ProgressEvent) => void early.push(event);
      stopListening = appBridge.vudezi.onProgress((event) => hear(event));
      try {
        const answer = await appBridge.vudezi.start(request);
        if (own === turn && !answer.success) set({ needsSpeechModel: answer.code === NO_SPEECH_MODEL });
        const { success: _, ...run } = fieldsOf(answer, 'vudezi.startFailed');
        if (own !== turn) {
          // Cancelled before it had an id.
          await appBridge.vudezi.cancel(run);
          return;
        }
        if (run.mode === 'background') {
          leave();
          set({ status: 'submitted', taskId: run.taskId, progressMessage: t('vudezi.submitted') });
          return;
        }
        const { sessionId } = run;
        set({ status: 'foreground', sessionId, progressMessage: t('vudezi.analysing') });
        hear = (event) => void (event.sessionId === sessionId && follow(event));
        early.forEach(hear);
      } catch (error) {
        if (own !== turn) return;
        leave();
        set({ status: 'error', error: messageOf(error, t('vudezi.startFailed')) });
      }
    },

    async cancel() {
      const { sessionId, taskId } = get();
      get().reset();
      if (sessionId || taskId) {
        await appBridge.vudezi.cancel({ sessionId: sessionId ?? undefined, taskId: taskId ?? undefined });
      }
    },

    async loadReportByTaskId(taskId) {
      const own = leave();
      const film = useVideoVudeziToolStore.getState();
      const report = await film.getVudeziReport({ taskId });
      if (!report.reportMarkdown.trim()) throw new Error(t('vudezi.notReady'));
      if (own !== turn) return;
      // The film may be gone: the report shows without it, and without another one.
      if (report.videoPath) {
        await film.loadVideoFromPath(report.videoPath).catch(() => own === turn && film.resetVideo());
        // A run of the film before was started meanwhile.
        if (own !== turn) return;
      } else film.resetVideo();
      set({
        ...NO_RUN,
        status: 'done',
        videoPath: report.videoPath ?? null,
        taskId,
        savedImportTaskId: taskId,
        progress: 100,
        progressMessage: t('vudezi.done'),
        reportMarkdown: report.reportMarkdown,
        hookFrameUrls: report.hookFrameUrls ?? [],
        limitations: report.limitations ?? '',
        hasBrief: !!report.brief,
      });
    },

    async listImportable() {
      return fieldsOf(await appBridge.vudezi.listImportable(), 'vudezi.listFailed').tasks;
    },

    async saveToTask() {
      const { sessionId } = get();
      if (!sessionId) throw new Error(t('vudezi.noSession'));
      const { taskId } = fieldsOf(
        await appBridge.vudezi.saveToTask({ sessionId }),
        'vudezi.saveToTaskFailed',
      );
      if (get().sessionId === sessionId) set({ savedImportTaskId: taskId, taskId });
      return taskId;
    },

    fail: (error) => set({ status: 'error', error, needsSpeechModel: false }),

    async openMemoryMediaTasks() {
      await appBridge.app.openMemoryMediaTasks();
    },
  };
});
