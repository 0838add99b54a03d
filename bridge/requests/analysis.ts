import type { KeyframeThumbnail, SceneSegment, VideoInfo } from '../../common/analysis';
import type { SpokenWord } from '../../common/subtitles';
import type { IpcFlat, IpcResult } from '../envelope';

/** What a film holds: its scenes, and what is said in it. `videoPath` is the path of a file that the user chose, or the `asset://` address of a project's film. */
export interface AnalysisRequests {
  'keyframe:detectScenes': {
    /** `sensitivity`: the change that counts as a cut, 0 to 100 (default 20); a higher one finds fewer. */
    ask: { videoPath: string; sensitivity?: number };
    answer: IpcFlat<{ segments: SceneSegment[]; videoInfo: VideoInfo }>;
  };
  'keyframe:extractThumbnails': {
    ask: { videoPath: string; segments: { start: number; end: number }[]; maxPerSegment?: number };
    answer: IpcFlat<{ thumbnails: (KeyframeThumbnail & { thumbnailUrl: string })[] }>;
  };
  /** Ends the search for scenes, or the drawing of thumbnails, that this window waits for: it then fails. */
  'keyframe:cancel': { ask: { videoPath: string }; answer: IpcFlat<object> };
  'keyframe:getVideoPreview': {
    /** With a time (seconds) a small picture of what an export would write for it; else the first one as it is. */
    ask: { videoPath: string; time?: number };
    answer: IpcFlat<{ videoInfo: VideoInfo; previewUrl: string }>;
  };
  'keyframe:exportFrames': {
    ask: { videoPath: string; frames: { segmentIndex: number; time: number }[]; outputDir: string };
    /** Other people's files stay: then a frame gets a free name. With `error` some frames failed, a line each. */
    answer: IpcFlat<{ savedFiles: string[]; error?: string }>;
  };

  /** Answers once the model is ready; "asr:downloadProgress" tells its id before. */
  'asr:downloadModel': {
    ask: { destPath: string; url?: string };
    answer: IpcResult<{ downloadId: string }>;
  };
  'asr:cancelDownload': { ask: { downloadId: string }; answer: IpcResult<{ success: boolean }> };
  'asr:checkEngine': {
    ask: { modelPath: string };
    /** `isMissing`: nothing is wrong, there is just no model yet. */
    answer: IpcResult<{ ready: boolean; resolvedModelPath?: string; error?: string; isMissing?: true }>;
  };
  'asr:transcribe': {
    ask: {
      audioPath: string;
      /** The folder of the settings when absent. */
      modelPath?: string;
      language?: string;
      outputSrtPath?: string;
    };
    answer: IpcResult<{ text: string; words: SpokenWord[]; srtPath?: string }>;
  };
  /** Ends the recognition that this window waits for; that request then fails. */
  'asr:cancelTranscribe': { ask: { audioPath: string }; answer: IpcResult };
  /**
   * What the sound looks like: the loudest sample of each of the equal parts of `duration` (seconds), up to 255. No
   * peaks without any sound.
   */
  'asr:readWaveform': {
    ask: { audioPath: string };
    answer: IpcResult<{ peaks: Uint8Array; duration: number }>;
  };
  /**
   * Puts subtitles beside their film, and answers where: a file that this window has not written stays as it is, and
   * the subtitles get a free name.
   */
  'asr:exportSrt': { ask: { audioPath: string; content: string }; answer: IpcResult<{ path: string }> };
}
