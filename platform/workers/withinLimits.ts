import type { WorkerJob } from './WorkerJob';

/** Ends with the work, with the signal or with the time of the job, whichever comes first. */
export async function withinLimits<Result>(
  { timeLimitMs, texts }: WorkerJob,
  signal: AbortSignal | undefined,
  begin: (resolve: (result: Result) => void, reject: (reason: unknown) => void) => void,
): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  let abort: () => void = () => undefined;
  try {
    return await new Promise<Result>((resolve, reject) => {
      abort = () => reject(signal!.reason);
      signal?.addEventListener('abort', abort);
      if (timeLimitMs !== undefined) {
        timer = setTimeout(() => reject(new Error(texts.timedOut ?? texts.failed)), timeLimitMs);
      }
      begin(resolve, reject);
    });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
  }
}
