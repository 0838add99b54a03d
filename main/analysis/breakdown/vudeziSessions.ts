import { randomUUID } from 'node:crypto';
import { IPC_CHANNELS } from '../../../bridge';
import type { VudeziGoal, VudeziReport } from '../../../common/breakdown';
import { generationKindOf } from '../../../common/generation';
import { isSame } from '../../../common/json';
import { explainTaskError } from '../../../common/tasks';
import type { Requester } from '../../../platform/desktop';
import { explainFailure, translateMain } from '../../requests';
import { lastToolOrderOf, paidOrderOf, taskQueueService } from '../../tasks';
import { runVudezi, type VudeziRunResult } from './runVudezi';
import { UnfinishedRuns } from './unfinishedRuns';
import { toReport, toTaskResult } from './vudeziTaskResult';

/** What a breakdown is asked for, as the task list keeps it. */
export interface VudeziRunArgs extends Record<string, unknown> {
  videoPath: string;
  goals: readonly VudeziGoal[];
  model?: string;
  modelOf?: string;
  source: 'wizard' | 'tool';
}

export const VUDEZI_TASK_LABEL = generationKindOf('video-vudezi')!.label;

interface Session {
  id: string;
  controller: AbortController;
  args: VudeziRunArgs;
  /** Hears how it goes. */
  window: Requester;
  isRunning: boolean;
  /** How far it was told to be. */
  progress?: object;
  /** Once it is finished. */
  result?: VudeziRunResult;
}

/**
 * The runs that belong to the windows that asked for them. They tell these how they go; a window that is closed, or loaded
 * anew, cancels nothing, and the next one that asks for the same follows the run. A finished one is kept as a task, so that
 * what was paid for can be found again.
 */
export class VudeziSessions {
  private readonly sessions = new Map<string, Session>();
  readonly unfinished = new UnfinishedRuns();

  constructor(private readonly toUrl: (path: string) => string) {}

  /** Has a window hear of the run that does this already, if there is one. Answers its id. */
  follow(args: VudeziRunArgs, window: Requester): string | undefined {
    const session = [...this.sessions.values()].find((run) => run.isRunning && isSame(run.args, args));
    if (!session) return undefined;
    this.sessions.delete(session.id);
    // Under a new name: whoever gave it up before its start was answered now ends nothing.
    Object.assign(session, { id: randomUUID(), window });
    this.sessions.set(session.id, session);
    // The next news may be minutes away.
    if (session.progress) this.tell(session, session.progress);
    return session.id;
  }

  /** Answers the id at once. */
  start(args: VudeziRunArgs, window: Requester): string {
    const controller = new AbortController();
    const session: Session = { id: randomUUID(), controller, args, window, isRunning: true };
    this.sessions.set(session.id, session);
    void this.run(session).catch((error) => {
      session.isRunning = false;
      const { signal } = session.controller;
      if (!signal.aborted) console.error('[vudezi] A breakdown failed:', error);
      const reason = signal.aborted
        ? translateMain('vudezi.cancelled')
        : explainTaskError(explainFailure(error), translateMain);
      this.tell(session, { stage: 'error', progress: 0, message: reason, error: reason });
    });
    return session.id;
  }

  private tell(session: Session, progress: object): void {
    const { window, id: sessionId } = session;
    session.progress = progress;
    if (!window.isDestroyed()) window.send(IPC_CHANNELS.vudezi.onProgress, { sessionId, ...progress });
  }

  private async run(session: Session): Promise<void> {
    const { args, controller } = session;
    session.result = await runVudezi({
      ...args,
      id: session.id,
      signal: controller.signal,
      onProgress: (event) => this.tell(session, event),
      answers:
        (await this.unfinished.answersTo(args)) ??
        paidOrderOf(lastToolOrderOf('video-vudezi', args), args)?.answers,
      remember: (answers) => void this.unfinished.keep(args, answers),
    });
    // Whoever has a whole report and asks again wants another one.
    await this.unfinished.keep(args, session.result.answersToKeep);
    session.isRunning = false;
    try {
      this.record(session.id);
    } catch (error) {
      // The window still has it, and can save it later.
      console.error('[vudezi] A finished breakdown is not in the task list:', error);
    }
    this.tell(session, {
      stage: 'done',
      progress: 100,
      message: translateMain('vudezi.done'),
      ...toReport(session.result, this.toUrl),
    });
  }

  /** False for a run that is not known. */
  cancel(sessionId: string): boolean {
    this.sessions
      .get(sessionId)
      ?.controller.abort(new DOMException('Vudezi analysis cancelled', 'AbortError'));
    return this.sessions.delete(sessionId);
  }

  /** Nothing while it runs. */
  reportOf(sessionId: string): VudeziReport | undefined {
    const { result } = this.sessions.get(sessionId) ?? {};
    return result && toReport(result, this.toUrl);
  }

  /** Puts a finished run into the task list, under its own id. False while there is nothing to keep. */
  record(sessionId: string): boolean {
    const { result, args } = this.sessions.get(sessionId) ?? {};
    if (!result || !args) return false;
    const kept = toTaskResult(result, this.toUrl).result;
    const facts = { ...args, label: VUDEZI_TASK_LABEL };
    taskQueueService.recordCompletedTask('video-vudezi', facts, kept, sessionId);
    return true;
  }
}
