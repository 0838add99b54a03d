import { useState } from 'react';
import { ASSET_TYPE_DIRS, assetTypeOfFile } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { useProjectStore } from '../../stores';
import { useFailureTold } from '../../widgets';
import { nameSome } from './nameSome';

export interface UploadProgressEntry {
  key: string;
  fileName: string;
  /** Bytes. */
  progress: number;
  total: number;
  status: 'uploading' | 'done' | 'error';
  error?: string;
}

const SHOWN_MS = 3000;
const SHOWN_EVERY_MS = 200;

interface UploadOptions {
  projectId: string;
  episodeId: string | undefined;
  mayReplace: (names: readonly string[]) => Promise<boolean>;
  /** There may be new files. */
  onUploaded: () => void;
  /** Gets the reasons of a batch: its list goes by itself. */
  onFailed: (reasons: string) => void;
}

/** Takes files of the user into the library, one after the other. One that fails stops none of the others. */
export function useUploads({ projectId, episodeId, mayReplace, onUploaded, onFailed }: UploadOptions) {
  const tellFailure = useFailureTold(onFailed);
  const [batches, setBatches] = useState<readonly { id: number; entries: UploadProgressEntry[] }[]>([]);
  const entries = batches.flatMap((batch) => batch.entries);

  async function upload(chosen: readonly File[]): Promise<void> {
    const files = await withoutRefused(chosen);
    if (files.length === 0) return;
    const id = performance.now();
    let uploads = files.map(
      (file, at): UploadProgressEntry => ({
        key: `${id}/${at}`,
        fileName: nameOf(file),
        progress: 0,
        total: file.size,
        status: 'uploading',
      }),
    );
    setBatches((others) => [...others, { id, entries: uploads }]);
    let shownAt = Number.NEGATIVE_INFINITY;
    function tell(at: number, change: Partial<UploadProgressEntry>) {
      uploads = uploads.with(at, { ...uploads[at]!, ...change });
      // Drawing the page for each of thousands would take longer than they do.
      if (performance.now() - shownAt < SHOWN_EVERY_MS && at < files.length - 1) return;
      shownAt = performance.now();
      setBatches((all) => all.map((batch) => (batch.id === id ? { id, entries: uploads } : batch)));
      onUploaded();
    }
    const { uploadProjectAsset } = useProjectStore.getState();
    const reasons: string[] = [];
    for (const [at, file] of files.entries()) {
      try {
        await uploadProjectAsset(projectId, file, nameOf(file), episodeId);
        tell(at, { status: 'done', progress: file.size });
      } catch (error) {
        const reason = assetTypeOfFile(file.name)
          ? messageOf(error, t('assets.uploadFailed'))
          : t('assets.unsupportedType', { name: file.name });
        tell(at, { status: 'error', error: reason });
        reasons.push(reason.includes(file.name) ? reason : `${file.name}: ${reason}`);
      }
    }
    if (reasons.length > 0) tellFailure(nameSome(reasons).join('\n'));
    setTimeout(() => setBatches((all) => all.filter((batch) => batch.id !== id)), SHOWN_MS);
  }

  /** Those that are new, or may take the place of what is there. */
  async function withoutRefused(files: readonly File[]): Promise<readonly File[]> {
    const names = files.map(nameOf);
    const isThere = await Promise.all(names.map(isInLibrary));
    const isKnown = names.map((name, at) => isThere[at] || names.indexOf(name) < at);
    const known = new Set(names.filter((_, at) => isKnown[at]));
    if (known.size === 0 || (await mayReplace([...known]))) return files;
    return files.filter((_, at) => !isKnown[at]);
  }

  async function isInLibrary(name: string): Promise<boolean> {
    const type = assetTypeOfFile(name);
    if (!type) return false;
    if (entries.some(({ status, fileName }) => status === 'uploading' && fileName === name)) return true;
    const path = `assets/${ASSET_TYPE_DIRS[type]}/${name}`;
    const answer = await appBridge.file.exists({ projectId, episodeId, path });
    return answer.success && answer.data.exists;
  }

  return { entries, upload };
}

/** The library keeps no blanks around a name: " a.png" takes the place of "a.png". */
const nameOf = ({ name }: File) => name.trim();
