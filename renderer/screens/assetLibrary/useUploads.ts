import { useState } from 'react';
import { ASSET_TYPE_DIRS, assetTypeOfFile } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { useProjectStore } from '../../stores';
import { useIsMounted, useToastStore } from '../../widgets';

export interface UploadProgressEntry {
  fileName: string;
  /** Bytes. */
  progress: number;
  total: number;
  status: 'uploading' | 'done' | 'error';
  error?: string;
}

const SHOWN_MS = 3000;

interface UploadOptions {
  projectId: string;
  episodeId: string | undefined;
  mayReplace: (names: readonly string[]) => Promise<boolean>;
  /** After each file. */
  onUploaded: () => void;
  /** Gets the reasons of a batch: its list goes by itself. */
  onFailed: (reasons: string) => void;
}

/** Takes files of the user into the library, one after the other. One that fails stops none of the others. */
export function useUploads({ projectId, episodeId, mayReplace, onUploaded, onFailed }: UploadOptions) {
  const isMounted = useIsMounted();
  const [batches, setBatches] = useState<readonly { id: number; entries: UploadProgressEntry[] }[]>([]);

  async function upload(chosen: readonly File[]): Promise<void> {
    const files = await withoutRefused(chosen);
    if (files.length === 0) return;
    const id = performance.now();
    const entries = files.map(
      ({ name, size }): UploadProgressEntry => ({
        fileName: name,
        progress: 0,
        total: size,
        status: 'uploading',
      }),
    );
    setBatches((others) => [...others, { id, entries }]);
    const tell = (at: number, change: Partial<UploadProgressEntry>) =>
      setBatches((all) =>
        all.map((batch) =>
          batch.id === id
            ? {
                id,
                entries: batch.entries.map((entry, index) =>
                  index === at ? { ...entry, ...change } : entry,
                ),
              }
            : batch,
        ),
      );
    const { uploadProjectAsset } = useProjectStore.getState();
    const reasons: string[] = [];
    for (const [at, file] of files.entries()) {
      try {
        await uploadProjectAsset(projectId, file, file.name, episodeId);
        tell(at, { status: 'done', progress: file.size });
        onUploaded();
      } catch (error) {
        const reason = assetTypeOfFile(file.name)
          ? messageOf(error, t('assets.uploadFailed'))
          : t('assets.unsupportedType', { name: file.name });
        tell(at, { status: 'error', error: reason });
        reasons.push(reason.includes(file.name) ? reason : `${file.name}: ${reason}`);
      }
    }
    const failure = reasons.join('\n');
    if (failure && isMounted.current) onFailed(failure);
    // A large film takes longer than the user stays.
    else if (failure) useToastStore.getState().addToast({ message: failure });
    setTimeout(() => setBatches((all) => all.filter((batch) => batch.id !== id)), SHOWN_MS);
  }

  /** Those that are new, or may take the place of what is there. */
  async function withoutRefused(files: readonly File[]): Promise<readonly File[]> {
    const isThere = await Promise.all(files.map(({ name }) => isInLibrary(name)));
    const known = files.filter(({ name }, at) => {
      const isRepeated = files.findIndex((other) => other.name === name) < at;
      return isThere[at] || isRepeated;
    });
    if (known.length === 0 || (await mayReplace([...new Set(known.map(({ name }) => name))]))) return files;
    return files.filter((file) => !known.includes(file));
  }

  async function isInLibrary(name: string): Promise<boolean> {
    const type = assetTypeOfFile(name);
    if (!type) return false;
    const path = `assets/${ASSET_TYPE_DIRS[type]}/${name}`;
    const answer = await appBridge.file.exists({ projectId, episodeId, path });
    return answer.success && answer.data.exists;
  }

  return { entries: batches.flatMap(({ entries }) => entries), upload };
}
