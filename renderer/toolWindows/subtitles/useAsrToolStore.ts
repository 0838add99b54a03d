import { create } from 'zustand';
import { ipcFail } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { baseNameOf } from '../../../common/paths';
import { buildSrt, buildSubtitleCues, moveCue, type SubtitleCue } from '../../../common/subtitles';
import { t } from '../../language';
import { useToastStore } from '../../widgets';
import { localFileUrl } from '../videoTools';
import { keepSubtitleDraft, readSubtitleDraft } from './subtitleDrafts';

/** What the sound looks like, for as long as the file lasts. */
export interface Wave {
  /** From 0 to 1, in equal distances; none without any sound. */
  peaks: Float32Array;
  /** Seconds. */
  duration: number;
}

interface AsrToolFacts {
  audioPath: string;
  audioName: string;
  /** Where players load it; empty when they cannot. */
  audioUrl: string;
  wave?: Wave;
  status: 'idle' | 'transcribing' | 'done' | 'error';
  /** How much of it is written down, once that is known. */
  share?: number;
  error: string;
  subtitles: SubtitleCue[];
  selectedId?: string;
  /** The cue that is played on its own. */
  playingSegmentId?: string;
  /** Corrections that no file holds yet. */
  isUnsaved: boolean;
  /** Where the last export lies. */
  exportedPath: string;
}

interface AsrTool extends AsrToolFacts {
  /** Asks for a file; answers its path, or nothing when the dialog was closed without one. */
  pickFile(): Promise<string | undefined>;
  /** Takes a file in place of the one before, with its subtitles that no file holds yet; without a path there is none. */
  selectFile(path: string): Promise<void>;
  transcribe(language: string): Promise<void>;
  cancelTranscribe(): void;
  updateSubtitle(id: string, text: string): void;
  /** The window may be closed over a text that is still being typed. `updateSubtitle` ends it, changed or not. */
  keepTyped(id: string, text: string): void;
  /** Gives a cue other times; its neighbours follow. */
  moveSubtitle(id: string, times: { start: number; end: number }): void;
  selectSubtitle(id: string | undefined): void;
  setPlayingSegmentId(id: string | undefined): void;
  /** Writes the SRT file beside the source; nothing without subtitles. */
  downloadSrt(): Promise<{ success: boolean; message: string } | undefined>;
}

const EMPTY: AsrToolFacts = {
  audioPath: '',
  audioName: '',
  audioUrl: '',
  wave: undefined,
  status: 'idle',
  share: undefined,
  error: '',
  subtitles: [],
  selectedId: undefined,
  playingSegmentId: undefined,
  isUnsaved: false,
  exportedPath: '',
};

/** A recording whose speech becomes subtitles, for as long as the window is open. */
export const useAsrToolStore = create<AsrTool>()((set, get) => {
  let latestRun = 0;

  async function readWave(audioPath: string): Promise<Wave> {
    const answer = await appBridge.asr.readWaveform({ audioPath }).catch(() => undefined);
    // Subtitles can be made and corrected over a flat one, too.
    if (!answer?.success) return { peaks: new Float32Array(1), duration: 0 };
    const { peaks, duration } = answer.data;
    return { peaks: Float32Array.from(peaks, (peak) => peak / 255), duration };
  }

  return {
    ...EMPTY,

    async pickFile() {
      const { canceled, filePaths } = await appBridge.dialog.openVideo();
      return canceled ? undefined : filePaths[0];
    },
    async selectFile(audioPath) {
      get().cancelTranscribe();
      const { subtitles = [], isUnsaved = false } = readSubtitleDraft(audioPath) ?? {};
      const status = subtitles.length > 0 ? 'done' : 'idle';
      set({ ...EMPTY, audioPath, audioName: baseNameOf(audioPath), status, subtitles, isUnsaved });
      if (!audioPath) return;
      const ifStill = (facts: Partial<AsrToolFacts>) => {
        if (get().audioPath === audioPath) set(facts);
      };
      await Promise.all([
        localFileUrl(audioPath, '').then(
          (audioUrl) => ifStill({ audioUrl }),
          () => undefined,
        ),
        readWave(audioPath).then((wave) => ifStill({ wave })),
      ]);
    },

    async transcribe(language) {
      const { audioPath, status } = get();
      if (!audioPath || status === 'transcribing') return;
      const run = ++latestRun;
      set({ status: 'transcribing', error: '', share: undefined });
      const stop = appBridge.asr.onTranscribeProgress(({ audioPath: path, share }) => {
        if (run === latestRun && path === audioPath) set({ share });
      });
      const answer = await appBridge.asr
        .transcribe({ audioPath, language })
        .catch((error) => ipcFail(messageOf(error)));
      stop();
      // Cancelled, or another file was chosen meanwhile.
      if (run !== latestRun) return;
      if (!answer.success || !answer.data) {
        set({ status: 'error', error: (!answer.success && answer.error) || t('subtitles.failed') });
        return;
      }
      set({ status: 'done', subtitles: buildSubtitleCues(answer.data), isUnsaved: false, exportedPath: '' });
    },
    cancelTranscribe() {
      const { audioPath, status, subtitles } = get();
      if (status !== 'transcribing') return;
      latestRun += 1;
      set({ status: subtitles.length > 0 ? 'done' : 'idle' });
      void appBridge.asr.cancelTranscribe({ audioPath });
    },

    updateSubtitle(id, text) {
      const { subtitles } = get();
      if (subtitles.find((cue) => cue.id === id)?.text !== text) {
        set({ subtitles: withText(subtitles, id, text), isUnsaved: true });
      } else keepDraft(get());
    },
    keepTyped(id, text) {
      const { audioPath, subtitles } = get();
      keepSubtitleDraft(audioPath, { subtitles: withText(subtitles, id, text), isUnsaved: true });
    },
    moveSubtitle(id, times) {
      set({ subtitles: moveCue(get().subtitles, id, times), isUnsaved: true });
    },
    selectSubtitle: (selectedId) => set({ selectedId }),
    setPlayingSegmentId: (playingSegmentId) => set({ playingSegmentId }),

    async downloadSrt() {
      const { audioPath, subtitles } = get();
      if (!audioPath || subtitles.length === 0) return undefined;
      const answer = await appBridge.asr
        .exportSrt({ audioPath, content: buildSrt(subtitles) })
        .catch((error) => ipcFail(messageOf(error)));
      const { addToast } = useToastStore.getState();
      if (!answer.success) {
        const reason = answer.error;
        const message = reason ? t('subtitles.exportFailedWhy', { reason }) : t('subtitles.exportFailed');
        addToast({ message, duration: 5000 });
        return { success: false, message };
      }
      const { path } = answer.data;
      // What was corrected while it was written is not in it.
      if (get().audioPath === audioPath) {
        set({ exportedPath: path, isUnsaved: get().isUnsaved && get().subtitles !== subtitles });
      }
      const name = baseNameOf(path);
      const taken = `${baseNameOf(audioPath).replace(/(?<=.)\.[^.]*$/, '')}.srt`;
      const message = t(name === taken ? 'subtitles.exported' : 'subtitles.exportedBeside', { name, taken });
      addToast({ message, tone: 'success', duration: 4000 });
      return { success: true, message };
    },
  };
});

function withText(subtitles: SubtitleCue[], id: string, text: string): SubtitleCue[] {
  return subtitles.map((cue) => (cue.id === id ? { ...cue, text } : cue));
}

/** Until they are in a file. */
function keepDraft({ audioPath, subtitles, isUnsaved, exportedPath }: AsrToolFacts): void {
  const isKept = subtitles.length > 0 && (isUnsaved || !exportedPath);
  keepSubtitleDraft(audioPath, isKept ? { subtitles, isUnsaved } : undefined);
}

useAsrToolStore.subscribe((tool, before) => {
  if (tool.audioPath !== before.audioPath) return;
  const facts = ['subtitles', 'isUnsaved', 'exportedPath'] as const;
  if (facts.some((fact) => tool[fact] !== before[fact])) keepDraft(tool);
});
