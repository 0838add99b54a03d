/** What crosses between the main process and a worker thread: plain data only. */
export interface WorkerRequest {
  requestId: number;
  op: string;
  args?: unknown;
}

export type WorkerOutcome = { success: true; data: unknown } | { success: false; error?: string };

/** A long answer may send parts ahead. */
export type WorkerAnswer = { requestId: number } & (WorkerOutcome | { part: unknown });
