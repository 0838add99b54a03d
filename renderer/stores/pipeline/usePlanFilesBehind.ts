import { useEffect } from 'react';
import { create } from 'zustand';
import { episodeOf, type Place, type PlaceFields, placeKey } from '../../../common/project';
import { oneAfterAnother } from '../oneAfterAnother';

const NONE: readonly string[] = [];
const useFiles = create<{ files: Readonly<Record<string, readonly string[]>> }>(() => ({ files: {} }));
/** By place: bar and cards share what is read, since that is the whole plan. */
const readers = new Map<string, () => Promise<void>>();

function readFiles(key: string, place: PlaceFields): Promise<void> {
  const reader =
    readers.get(key) ??
    oneAfterAnother(async () => {
      const answer = await appBridge.chat.planFilesBehind(place).catch(() => undefined);
      if (answer?.success)
        useFiles.setState(({ files }) => ({ files: { ...files, [key]: answer.data.files } }));
    });
  readers.set(key, reader);
  return reader();
}

/** The plan files that still follow an older version of an earlier one. They are compared anew when a document changes. */
export function usePlanFilesBehind(place: Place): readonly string[] {
  const { projectId } = place;
  const episodeId = episodeOf(place);
  const key = placeKey(place);
  useEffect(() => {
    const read = () => void readFiles(key, { projectId, episodeId });
    read();
    return appBridge.file.onFileChanged(['tree'], (change) => {
      if (change.projectId === projectId) read();
    });
  }, [projectId, episodeId, key]);
  return useFiles(({ files }) => files[key] ?? NONE);
}
