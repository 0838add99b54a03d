import { create } from 'zustand';
import type { ProjectAsset } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { projectFile } from '../../../common/project';
import { t } from '../../language';
import { subtitlePlace } from './subtitlePlace';

interface SubtitleRuns {
  /** The paths of the files that are listened to. Speech takes its time, and the page may be left meanwhile. */
  running: readonly string[];
  /** How many files came of it. */
  made: number;
  /** Why the last one that failed did, by project. */
  failures: Readonly<Record<string, { reason: string; lacksModel: boolean }>>;
  extract(
    projectId: string,
    asset: ProjectAsset,
    mayReplace: (names: readonly string[]) => Promise<boolean>,
  ): Promise<void>;
  forgetFailure(projectId: string): void;
}

/** Turns the speech of a sound or film into a subtitle file beside the project's documents. */
export const useSubtitleRuns = create<SubtitleRuns>((set, get) => ({
  running: [],
  made: 0,
  failures: {},
  async extract(projectId, asset, mayReplace) {
    const { path } = asset;
    if (get().running.includes(path)) return;
    const others = get().running;
    get().forgetFailure(projectId);
    set(({ running }) => ({ running: [...running, path] }));
    const place = subtitlePlace(projectId, asset);
    const isMadeByOther = others.some(
      (other) => subtitlePlace(projectId, { path: other }).path === place.path,
    );
    let lacksModel = false;
    try {
      const there = await appBridge.file.exists(projectFile(projectId, place.relativePath));
      // They may have been corrected by hand, or are just being made from a sound of the same name.
      const isTaken = (there.success && there.data.exists) || isMadeByOther;
      if (isTaken && !(await mayReplace([place.fileName]))) return;
      const answer = await appBridge.asr.transcribe({
        audioPath: path,
        language: 'auto',
        outputSrtPath: place.path,
      });
      if (!answer.success) {
        lacksModel = await isModelMissing();
        throw new Error(lacksModel ? t('subtitles.noModel') : answer.error);
      }
      set(({ made }) => ({ made: made + 1 }));
    } catch (error) {
      const reason = messageOf(error, t('assets.subtitleExtractFailed'));
      set(({ failures }) => ({ failures: { ...failures, [projectId]: { reason, lacksModel } } }));
    } finally {
      set(({ running }) => ({ running: running.filter((other) => other !== path) }));
    }
  },
  forgetFailure: (projectId) => set(({ failures: { [projectId]: _, ...failures } }) => ({ failures })),
}));

/** What the engine says then, the path of a file, helps nobody. */
async function isModelMissing(): Promise<boolean> {
  const engine = await appBridge.asr.checkEngine({ modelPath: '' }).catch(() => undefined);
  return engine?.success === true && !engine.data.ready && engine.data.isMissing === true;
}
