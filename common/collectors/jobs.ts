import type { PostKey } from './platforms';

/** Whether a collector can work, and what is missing. */
export interface CollectReadiness {
  ready: boolean;
  /** Absent where no browser is needed. */
  mcpConnected?: boolean;
  message?: string;
  /** All that is missing is a sign-in to the platform, in the user's browser. */
  needsSignIn?: true;
  /** Links go to an outside service, which the message names. */
  thirdPartyParser?: true;
  /** A job whose window was closed: the one that asks hears of it from now on, and can stop it. */
  job?: { jobId: string; directory: string; progress?: CollectJobProgress };
}

/** A folder that the user has chosen, or the assets of a project. */
export type CollectDestination =
  { type: 'user-directory'; directory: string } | { type: 'project'; projectId: string };

/** Each platform has a field of its own that names a post. */
export type NamedPost = Partial<Record<PostKey, string>>;

/** What became of the posts of a job. Those without any media are in neither list. */
export interface CollectJobResult {
  success: boolean;
  downloaded: (NamedPost & { title: string; paths: string[]; bvid?: string })[];
  /** The name "*" stands for the job as a whole. */
  failed: (NamedPost & { error: string })[];
  skipped: number;
  exportPath?: string;
}

/** The job's id of everything that is told while posts are being found. */
export const COLLECT_JOB_ID = '__collect__';

export interface CollectJobProgress {
  jobId: string;
  phase: 'collecting' | 'downloading' | 'recording' | 'done' | 'error' | 'cancelled';
  /** From 1: the post that is worked on. */
  current: number;
  total: number;
  success: number;
  failed: number;
  /** The post, or the step. */
  label?: string;
  /** What became of the posts until now. */
  soFar?: CollectJobResult;
}

export interface CollectJobEnd {
  jobId: string;
  result: CollectJobResult;
}
