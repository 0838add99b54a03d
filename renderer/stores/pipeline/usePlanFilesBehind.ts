import { useEffect, useState } from 'react';
import { type Place, placeFields } from '../../../common/project';
import { latestOnly } from '../latestOnly';

/** The plan files that still follow an older version of an earlier one. They are compared anew when a document changes. */
export function usePlanFilesBehind(place: Place): readonly string[] {
  const { projectId, episodeId } = placeFields(place);
  const [files, setFiles] = useState<readonly string[]>([]);
  useEffect(() => {
    const begin = latestOnly();
    const read = async () => {
      const isLatest = begin();
      const answer = await appBridge.chat.planFilesBehind({ projectId, episodeId }).catch(() => undefined);
      if (isLatest() && answer?.success) setFiles(answer.data.files);
    };
    void read();
    const stop = appBridge.file.onFileChanged(['tree'], (change) => {
      if (change.projectId === projectId) void read();
    });
    return () => {
      begin();
      stop();
    };
  }, [projectId, episodeId]);
  return files;
}
