/** What crosses between the main process and a worker thread: plain data only. */
export interface WorkerRequest {
  requestId: number;
  op: string;
  args?: unknown;
}

export type WorkerOutcome = { success: true; data: unknown } | WorkerFailure;

interface WorkerFailure {
  success: false;
  error?: string;
  /** Of the system or the database: by it a failure can be told in the user's words. */
  code?: unknown;
}

/** The failure as an error of this side. */
export function errorOf({ error, code }: WorkerFailure, fallback: string): Error {
  return Object.assign(new Error(error || fallback), code !== undefined && { code });
}

/** A long answer may send parts ahead. */
export type WorkerAnswer = { requestId: number } & (WorkerOutcome | { part: unknown });
