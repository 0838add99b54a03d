import { create } from 'zustand';
import type { IpcFlat } from '../../../bridge';
import type { KeyframeThumbnail, SceneSegment, VideoInfo } from '../../../common/analysis';
import type { VudeziReport } from '../../../common/breakdown';
import { baseNameOf } from '../../../common/paths';
import { t } from '../../language';

interface LoadedVideo {
  videoPath: string | null;
  videoName: string;
  /** Its size as it is shown. */
  videoInfo: VideoInfo | null;
  /** Its first picture. */
  previewUrl: string;
  assetBaseUrl: string;
}

type SceneThumbnail = KeyframeThumbnail & { thumbnailUrl: string };

interface VideoVudeziTool extends LoadedVideo {
  /** Throws why the file cannot be shown, and keeps the film from before; so do the two below. */
  loadVideoFromPath(path: string): Promise<void>;
  /** Answers whether the user has picked one. */
  chooseVideo(): Promise<boolean>;
  /** Takes a path too, where the window knows it already. */
  loadVideoFromDrop(file: File | string): Promise<void>;
  resetVideo(): void;
  /** A film that is still being read does not take the place of this one any more. */
  keepVideo(): void;
  /** Where a player loads the film; empty without one. */
  getVideoUrl(): string;

  // All of these throw the reason for the user.
  detectScenes(sensitivity: number): Promise<{ segments: SceneSegment[]; videoInfo: VideoInfo }>;
  extractThumbnails(
    segments: readonly { start: number; end: number }[],
    maxPerSegment: number,
  ): Promise<SceneThumbnail[]>;
  /** Answers the address of a small picture: that which an export would write for this time. */
  drawFrame(time: number): Promise<string>;
  /** Nothing when the dialog was closed without a choice. */
  pickExportDirectory(): Promise<string | undefined>;
  /** With `error` some frames could not be written. */
  exportFrames(
    frames: { segmentIndex: number; time: number }[],
    outputDir: string,
  ): Promise<{ savedFiles: string[]; error?: string }>;

  /** Of a run or a task, with the text of the report. */
  getVudeziReport(of: { sessionId: string } | { taskId: string }): Promise<VudeziReport>;
  /** Answers the path of the Word document; nothing when the user has not chosen one. */
  saveReportDocx(reportMarkdown: string, hookFrameUrls: string[]): Promise<string | undefined>;
}

const NO_VIDEO: LoadedVideo = {
  videoPath: null,
  videoName: '',
  videoInfo: null,
  previewUrl: '',
  assetBaseUrl: '',
};

const VIDEO_ENDING = /\.(mp4|mov|mkv|webm|avi|m4v)$/i;

/** The reference film of this window, and what the main process can do with it. */
export const useVideoVudeziToolStore = create<VideoVudeziTool>()((set, get) => {
  let latest = 0;

  function videoPath(): string {
    const path = get().videoPath;
    if (!path) throw new Error(t('vudezi.noVideo'));
    return path;
  }

  return {
    ...NO_VIDEO,

    async loadVideoFromPath(path) {
      const turn = ++latest;
      const preview = fieldsOf(
        await appBridge.keyframe.getVideoPreview({ videoPath: path }),
        'vudezi.unreadable',
      );
      const server = await appBridge.file.getAssetServerUrl();
      // Another film was chosen meanwhile.
      if (turn !== latest) return;
      set({
        videoPath: path,
        videoName: baseNameOf(path),
        videoInfo: preview.videoInfo,
        previewUrl: preview.previewUrl,
        assetBaseUrl: server.success ? server.data.baseUrl : '',
      });
    },
    async chooseVideo() {
      const { canceled, filePaths } = await appBridge.dialog.openVideo();
      const [path] = filePaths;
      if (canceled || !path) return false;
      await get().loadVideoFromPath(path);
      return true;
    },
    async loadVideoFromDrop(file) {
      const isPath = typeof file === 'string';
      if (!VIDEO_ENDING.test(isPath ? file : file.name)) throw new Error(t('vudezi.unsupported'));
      const path = isPath ? file : appBridge.file.getPathForFile(file);
      if (!path) throw new Error(t('vudezi.noPath'));
      await get().loadVideoFromPath(path);
    },
    resetVideo() {
      latest++;
      set(NO_VIDEO);
    },
    keepVideo: () => void latest++,
    getVideoUrl() {
      const { assetBaseUrl, videoPath: path } = get();
      return assetBaseUrl && path ? `${assetBaseUrl}/?path=${encodeURIComponent(path)}` : '';
    },

    async detectScenes(sensitivity) {
      const ask = { videoPath: videoPath(), sensitivity };
      return fieldsOf(await appBridge.keyframe.detectScenes(ask), 'vudezi.scenesFailed');
    },
    async extractThumbnails(segments, maxPerSegment) {
      const ask = { videoPath: videoPath(), segments: [...segments], maxPerSegment };
      return fieldsOf(await appBridge.keyframe.extractThumbnails(ask), 'vudezi.thumbnailsFailed').thumbnails;
    },
    async drawFrame(time) {
      const ask = { videoPath: videoPath(), time };
      return fieldsOf(await appBridge.keyframe.getVideoPreview(ask), 'vudezi.thumbnailsFailed').previewUrl;
    },
    async pickExportDirectory() {
      const picked = await appBridge.file.pickDirectory();
      return picked.success ? picked.data.path : undefined;
    },
    async exportFrames(frames, outputDir) {
      const ask = { videoPath: videoPath(), frames, outputDir };
      return fieldsOf(await appBridge.keyframe.exportFrames(ask), 'vudezi.exportFailed');
    },

    async getVudeziReport(of) {
      return fieldsOf(await appBridge.vudezi.getReport(of), 'vudezi.notReady');
    },
    async saveReportDocx(markdown, hookFrameUrls) {
      const { videoName } = get();
      const answer = await appBridge.vudezi.exportReport({ markdown, hookFrameUrls, videoName });
      if (!answer.success && answer.code === 'cancelled') return undefined;
      return fieldsOf(answer, 'vudezi.saveToTaskFailed').path;
    },
  };
});

/** What a good answer holds; throws the reason of any other, `fallback` when it names none. */
export function fieldsOf<Fields>(answer: IpcFlat<Fields>, fallback: string): { success: true } & Fields {
  if (!answer.success) throw new Error(answer.error || t(fallback));
  return answer;
}
