import type { IpcResult } from '../envelope';

/** A local program that rendering needs. */
export interface DependencyStatus {
  available: boolean;
  version?: string;
  /** It came with the program. */
  bundled: boolean;
  error?: string;
}

export type InstallAnswer = { success: true } | { success: false; error: string };

export interface DependencyRequests {
  'dependency:check': {
    ask: undefined;
    answer: IpcResult<{ zeravurarus: DependencyStatus; ffmpeg: DependencyStatus }>;
  };
  /** Installs FFmpeg, whatever the tool. A failed installation is a good answer that says so. */
  'dependency:install': { ask: { tool: string }; answer: IpcResult<InstallAnswer> };
}
