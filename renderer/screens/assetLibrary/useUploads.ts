import { useState } from 'react';
import { ASSET_KINDS, ASSET_TYPE_DIRS, assetTypeOfFile, isMadeName, toOwnName } from '../../../common/assets';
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

interface Upload {
  file: File;
  /** In the library. */
  name: string;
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
    const files = await withoutRefused(await Promise.all(chosen.map(named)));
    if (files.length === 0) return;
    const id = performance.now();
    let uploads = files.map(
      ({ file, name }, at): UploadProgressEntry => ({
        key: `${id}/${at}`,
        fileName: name,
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
    const unsupported: string[] = [];
    const refuse = (names: string) => t('assets.unsupportedType', { name: names, kinds: ASSET_KINDS });
    for (const [at, { file, name }] of files.entries()) {
      try {
        await uploadProjectAsset(projectId, file, name, episodeId);
        tell(at, { status: 'done', progress: file.size });
      } catch (error) {
        const isSupported = assetTypeOfFile(name) !== undefined;
        const reason = isSupported ? messageOf(error, t('assets.uploadFailed')) : refuse(name);
        tell(at, { status: 'error', error: reason });
        if (isSupported) reasons.push(reason.includes(name) ? reason : `${name}: ${reason}`);
        else unsupported.push(name);
      }
    }
    if (unsupported.length > 0) reasons.push(refuse(nameSome(unsupported).join(', ')));
    if (reasons.length > 0) tellFailure(nameSome(reasons).join('\n'));
    setTimeout(() => setBatches((all) => all.filter((batch) => batch.id !== id)), SHOWN_MS);
  }

  /**
   * The library keeps no blanks around a name: " a.png" takes the place of "a.png". It also puts letters together that a
   * Mac has taken apart. A clip from an earlier project is called as the program calls its own; who brings back one of
   * this project has retouched it.
   */
  async function named(file: File): Promise<Upload> {
    const name = file.name.trim().normalize();
    return { file, name: isMadeName(name) && !(await isInLibrary(name)) ? toOwnName(name) : name };
  }

  /** Those that are new, or may take the place of what is there. */
  async function withoutRefused(files: readonly Upload[]): Promise<readonly Upload[]> {
    const names = files.map(({ name }) => name);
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
