import { EventEmitter, once } from 'node:events';
import { textOf } from '../../../common/json';
import { type BackgroundTask, errorOfTask, isTerminalStatus } from '../../../common/tasks';
import { taskQueueService } from '../../tasks';
import type { WorkflowStepIds } from '../../tools';

/** The media jobs that were ordered for one workflow step, by this attempt at it and by earlier ones. */
export class StepJobs {
  /** How many have ended since the attempt began. */
  endCount = 0;
  private readonly ends = new EventEmitter();
  /** Their results are in their nodes: the hooks that write them were registered earlier than this one. */
  private readonly dealtWith = new Set<string>();
  private readonly removeHook: () => void;

  constructor(private readonly step: WorkflowStepIds) {
    for (const { id, status } of this.list()) if (isTerminalStatus(status)) this.dealtWith.add(id);
    this.removeHook = taskQueueService.registerTaskCompleteHook(({ id, runId }) => {
      if (runId !== step.runId) return;
      this.dealtWith.add(id);
      this.endCount++;
      this.ends.emit('end');
    });
  }

  close(): void {
    this.removeHook();
  }

  /** Whether some have not ended. A queue that closes with the program may hold more than it tells. */
  hasOpen(): boolean {
    return !taskQueueService.isOpen || this.listOpen().length > 0;
  }

  /** The nodes whose jobs have not ended. */
  openNodeIds(): Set<string> {
    return new Set(this.listOpen().flatMap(({ args }) => textOf(args.nodeId) ?? []));
  }

  /** Rejects when `signal` is raised. */
  async nextEnd(signal: AbortSignal): Promise<void> {
    await once(this.ends, 'end', { signal });
  }

  /** The last job of each node: what a repeated order has made good is no failure any more. */
  listLast(): BackgroundTask[] {
    return [...new Map(this.list().map((task) => [textOf(task.args.nodeId) || task.id, task])).values()];
  }

  private listOpen(): BackgroundTask[] {
    return this.list().filter(({ id, status }) => !isTerminalStatus(status) || !this.dealtWith.has(id));
  }

  private list(): BackgroundTask[] {
    const { runId, stepId } = this.step;
    return taskQueueService.getQueue({ runId }).filter((task) => task.stepId === stepId);
  }
}

/** Why a job has made nothing; nothing for one that has. */
export function failureOf(task: BackgroundTask): string | undefined {
  return task.status === 'completed' ? undefined : (errorOfTask(task) ?? 'Generation failed');
}
