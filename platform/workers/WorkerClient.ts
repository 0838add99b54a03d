import type { Worker } from 'node:worker_threads';
import { findWorkerScript } from './findWorkerScript';
import { errorOf, type WorkerAnswer, type WorkerRequest } from './messages';
import { startThread } from './threads';

interface Waiting {
  onPart?(part: unknown): void;
  resolve(data: unknown): void;
  reject(error: Error): void;
  timer: NodeJS.Timeout;
}

export interface WorkerClientOptions {
  /** The address of the worker's entry file, or of a script that runs as it is. */
  script: URL;
  /** Begins every error text: "Chat session read" gives "Chat session read timed out (loadSession)". */
  name: string;
  /** Counted from the moment the request is posted. */
  timeLimitMs?: number;
  /** For a worker that answers one by one: a request that takes too long would hold up all others. */
  restartsAfterTimeout?: boolean;
}

/**
 * The main process's side of a long-lived worker thread. The thread starts with the first request, and again
 * with the next one after it has failed.
 */
export class WorkerClient<Ops extends { [Op in keyof Ops]: { args: unknown; data: unknown } }> {
  private databasePath: string | undefined;
  private worker: Worker | undefined;
  private starting: Promise<Worker> | undefined;
  private lastRequestId = 0;
  private readonly waiting = new Map<number, Waiting>();

  constructor(private readonly options: WorkerClientOptions) {}

  /** Names the database that the worker reads. Another one than before ends the running worker. */
  configure(databasePath: string): void {
    if (databasePath === this.databasePath) return;
    this.shutdown();
    this.databasePath = databasePath;
  }

  isConfigured(): boolean {
    return this.databasePath !== undefined;
  }

  /** Some operations hand parts of their answer to `onPart` before they end with the rest. */
  async run<Op extends keyof Ops & string>(
    op: Op,
    args: Ops[Op]['args'],
    onPart?: (part: Ops[Op]['data']) => void,
  ): Promise<Ops[Op]['data']> {
    const worker = await this.ensureWorker();
    if (worker !== this.worker) throw new Error(`${this.options.name} worker is not available`);
    const requestId = ++this.lastRequestId;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => this.timeOut(requestId, op), this.options.timeLimitMs ?? 60_000);
      this.waiting.set(requestId, { resolve, reject, timer, onPart });
      worker.postMessage({ requestId, op, args } satisfies WorkerRequest);
    });
  }

  /** Ends the worker and fails what waits for it. */
  shutdown(): void {
    this.stopWorker(new Error(`${this.options.name} worker shut down`));
  }

  private ensureWorker(): Promise<Worker> {
    this.starting ??= this.startWorker();
    return this.starting;
  }

  private startWorker(): Promise<Worker> {
    const { script, name } = this.options;
    const memoryDbPath = this.databasePath;
    if (memoryDbPath === undefined) return Promise.reject(new Error(`${name} worker path is not configured`));

    const starting: Promise<Worker> = findWorkerScript(script).then((url) => {
      if (this.starting !== starting) throw new Error(`${name} worker shut down`);
      const worker = startThread(url, { memoryDbPath });
      const ifCurrent = (error: Error) => {
        if (this.worker === worker) this.stopWorker(error);
      };
      worker.on('message', (answer: WorkerAnswer) => this.receive(answer));
      worker.on('error', (error) => ifCurrent(error as Error));
      worker.on('exit', (code) => ifCurrent(new Error(`${name} worker exited with code ${code}`)));
      // An idle reader must not keep the program from ending.
      worker.unref();
      this.worker = worker;
      return worker;
    });
    starting.catch(() => {
      if (this.starting === starting) this.starting = undefined;
    });
    return starting;
  }

  private receive(answer: WorkerAnswer): void {
    if ('part' in answer) {
      this.waiting.get(answer.requestId)?.onPart?.(answer.part);
      return;
    }
    const waiting = this.take(answer.requestId);
    if (answer.success) waiting?.resolve(answer.data);
    else waiting?.reject(errorOf(answer, `${this.options.name} failed`));
  }

  private timeOut(requestId: number, op: string): void {
    const { name, restartsAfterTimeout } = this.options;
    this.take(requestId)?.reject(new Error(`${name} timed out (${op})`));
    if (restartsAfterTimeout) this.stopWorker(new Error(`${name} worker restarted after timeout (${op})`));
  }

  private stopWorker(reason: Error): void {
    const { worker } = this;
    this.worker = undefined;
    this.starting = undefined;
    worker?.terminate().catch(() => undefined);
    for (const requestId of [...this.waiting.keys()]) this.take(requestId)?.reject(reason);
  }

  private take(requestId: number): Waiting | undefined {
    const waiting = this.waiting.get(requestId);
    clearTimeout(waiting?.timer);
    this.waiting.delete(requestId);
    return waiting;
  }
}
