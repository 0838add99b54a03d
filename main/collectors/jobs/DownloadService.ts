import { randomUUID } from 'node:crypto';
import {
  COLLECT_JOB_ID,
  type CollectDestination,
  type CollectJobProgress,
  type CollectJobResult,
  type CollectReadiness,
  type NamedPost,
  SOCIAL_PLATFORMS,
  type SocialPlatform,
} from '../../../common/collectors';
import type { Requester } from '../../../platform/desktop';
import { explainFailure } from '../../requests';
import { failureText } from '../failureText';
import { type DownloadPlace, openDownloadPlace, resolveUserDownloadDir } from '../files';
import { pause, randomPauseMs } from '../pause';

/** The window that hears of the work; agents hear the result alone. */
export type Listener = Pick<Requester, 'isDestroyed' | 'send'>;

interface CollectJob {
  id: string;
  abort: AbortController;
  destination: CollectDestination;
  /** None for an agent's job. */
  window?: Listener;
  /** What was told last. */
  progress?: CollectJobProgress;
}

/** What the work on a job needs of it. */
export interface JobRun {
  readonly signal: AbortSignal;
  readonly place: DownloadPlace;
  readonly result: CollectJobResult;
  /** The user had enough before the last post was begun. */
  wasCut?: boolean;
  tell(progress: Pick<CollectJobProgress, 'phase' | 'current' | 'total' | 'label'>): void;
}

export interface DonePost {
  id: string;
  title: string;
  paths: string[];
  bvid?: string;
}

interface ItemWork<Item> {
  idOf(item: Item): string;
  labelOf(item: Item): string;
  /** Answers nothing for a post that has no media. What it throws is why the post failed. */
  download(item: Item, run: JobRun, position: number): Promise<DonePost | undefined>;
}

/** Runs the downloads of one platform, one job at a time; a subclass finds its posts and knows the work on each. */
export abstract class DownloadService {
  private readonly jobs = new Map<string, CollectJob>();
  private readonly ends = new Set<Promise<unknown>>();
  private activeJobId: string | undefined;

  constructor(
    protected readonly platform: SocialPlatform,
    /** Such as "xhs-download". */
    private readonly channels: string,
  ) {}

  abstract checkReady(): Promise<CollectReadiness>;

  /** An id that names no job of now is ignored. */
  cancel(jobId: string): void {
    this.jobs.get(jobId)?.abort.abort(new Error('Cancelled'));
  }

  /** A job whose window was closed goes on; the next window that asks takes its place. */
  takeOver(window: Listener): CollectReadiness['job'] {
    for (const job of this.jobs.values()) {
      const { id: jobId, destination, progress } = job;
      if (!job.window?.isDestroyed() || destination.type !== 'user-directory') continue;
      job.window = window;
      return { jobId, directory: destination.directory, progress };
    }
    return undefined;
  }

  /** For the program's end: nothing unfinished stays behind. */
  async stop(): Promise<void> {
    for (const id of this.jobs.keys()) this.cancel(id);
    await Promise.all(this.ends);
  }

  protected async assertReady(): Promise<void> {
    const { ready, message } = await this.checkReady();
    if (!ready) throw new Error(message ?? failureText('notReady'));
  }

  /** Answers the job's id as soon as the folder is known. The window hears of the rest. */
  protected async startInUserDirectory(
    directory: string,
    window: Listener | undefined,
    work: (run: JobRun) => Promise<void>,
    total: number,
  ): Promise<string> {
    const job = await this.claim(async () => ({
      type: 'user-directory',
      directory: await resolveUserDownloadDir(directory),
    }));
    job.window = window;
    void this.run(job, work, total);
    return job.id;
  }

  /** Answers the result once the job has ended. The signal cancels it. */
  protected async startInProject(
    projectId: string,
    signal: AbortSignal | undefined,
    work: (run: JobRun) => Promise<void>,
    total: number,
  ): Promise<CollectJobResult> {
    signal?.throwIfAborted();
    const job = await this.claim(async () => {
      const destination = { type: 'project', projectId } as const;
      await openDownloadPlace(destination);
      return destination;
    });
    const cancel = () => this.cancel(job.id);
    signal?.addEventListener('abort', cancel);
    if (signal?.aborted) cancel();
    return this.run(job, work, total).finally(() => signal?.removeEventListener('abort', cancel));
  }

  /** Takes the posts one by one. The failure of one does not keep the others back. */
  protected async downloadEach<Item>(
    items: readonly Item[],
    run: JobRun,
    { idOf, labelOf, download }: ItemWork<Item>,
  ): Promise<void> {
    const { result, signal } = run;
    for (const [index, item] of items.entries()) {
      run.wasCut = signal.aborted;
      if (run.wasCut) return;
      const position = index + 1;
      run.tell({ phase: 'downloading', current: position, total: items.length, label: labelOf(item) });
      try {
        const done = await download(item, run, position);
        if (done) result.downloaded.push(this.named(done));
      } catch (error) {
        result.failed.push({ ...this.name(idOf(item)), error: explainFailure(error) });
      }
      if (position < items.length && !signal.aborted) await pause(randomPauseMs(), signal);
    }
  }

  protected name(id: string): NamedPost {
    return { [SOCIAL_PLATFORMS[this.platform].key]: id };
  }

  protected named({ id, ...post }: DonePost): CollectJobResult['downloaded'][number] {
    return { ...this.name(id), ...post };
  }

  protected tellCollecting(
    window: Listener | undefined,
    current: number,
    total: number,
    label: string,
  ): void {
    this.tellProgress(window, {
      jobId: COLLECT_JOB_ID,
      phase: 'collecting',
      current,
      total: Math.max(total, 1),
      success: current,
      failed: 0,
      label,
    });
  }

  /** The end of a job names as many posts as it had. */
  protected countAtEnd(_result: CollectJobResult, total: number): number {
    return total;
  }

  private tellProgress(window: Listener | undefined, progress: CollectJobProgress): void {
    if (window && !window.isDestroyed()) window.send(`${this.channels}:onProgress`, progress);
  }

  /** Nobody else may start while the folder is looked for. */
  private async claim(findDestination: () => Promise<CollectDestination>): Promise<CollectJob> {
    if (this.activeJobId !== undefined) throw new Error('JOB_ALREADY_RUNNING');
    const id = randomUUID();
    this.activeJobId = id;
    try {
      const destination = await findDestination();
      const job: CollectJob = { id, abort: new AbortController(), destination };
      this.jobs.set(id, job);
      return job;
    } catch (error) {
      this.activeJobId = undefined;
      throw error;
    }
  }

  private run(
    job: CollectJob,
    work: (run: JobRun) => Promise<void>,
    total: number,
  ): Promise<CollectJobResult> {
    const end = this.runToEnd(job, work, total);
    this.ends.add(end);
    return end.finally(() => this.ends.delete(end));
  }

  private async runToEnd(
    job: CollectJob,
    work: (run: JobRun) => Promise<void>,
    total: number,
  ): Promise<CollectJobResult> {
    const result: CollectJobResult = { success: true, downloaded: [], failed: [], skipped: 0 };
    const counts = () => ({ success: result.downloaded.length, failed: result.failed.length });
    const tell: JobRun['tell'] = (progress) => {
      job.progress = { jobId: job.id, ...progress, ...counts(), soFar: result };
      this.tellProgress(job.window, job.progress);
    };
    let wasCut = false;
    try {
      const place = await openDownloadPlace(job.destination);
      const run: JobRun = { signal: job.abort.signal, place, result, tell };
      await work(run);
      wasCut = run.wasCut ?? false;
    } catch (error) {
      result.failed.push({ ...this.name('*'), error: explainFailure(error) });
    }
    result.success = !wasCut && result.failed.length === 0;
    this.jobs.delete(job.id);
    if (this.activeJobId === job.id) this.activeJobId = undefined;
    const phase = wasCut ? 'cancelled' : result.success ? 'done' : 'error';
    const count = this.countAtEnd(result, total);
    tell({ phase, current: count, total: count });
    if (job.window && !job.window.isDestroyed()) {
      job.window.send(`${this.channels}:onComplete`, { jobId: job.id, result });
    }
    return result;
  }
}
