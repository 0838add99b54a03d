export interface WorkerJob {
  /** The address of the worker's entry file, or of a script that runs as it is. */
  script: URL;
  /** No limit when absent. */
  timeLimitMs?: number;
  texts: { failed: string; timedOut?: string; exited: string };
}
