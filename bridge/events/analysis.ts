export interface AsrDownloadProgress {
  downloadId: string;
  /** Per cent; whole megabytes when `inMegabytes` says so, because the server does not tell how much will come. */
  progress: number;
  inMegabytes?: true;
  phase: 'downloading' | 'extracting' | 'complete';
}

export interface AnalysisEvents {
  /** To the window that asked: how much of the recording is written down, from 0 to 1. */
  'asr:transcribeProgress': { audioPath: string; share: number };
  /** To the window that asked for the download. */
  'asr:downloadProgress': AsrDownloadProgress;
}
