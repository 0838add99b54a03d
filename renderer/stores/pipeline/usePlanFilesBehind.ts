import { useEffect, useState } from 'react';
import { type Place, placeFields } from '../../../common/project';

/** The plan files that still follow an older version of an earlier one. They are compared anew when a document changes. */
export function usePlanFilesBehind(place: Place): readonly string[] {
  const { projectId, episodeId } = placeFields(place);
  const [files, setFiles] = useState<readonly string[]>([]);
  useEffect(() => {
    let isShown = true;
    const read = async () => {
      const answer = await appBridge.chat.planFilesBehind({ projectId, episodeId }).catch(() => undefined);
      if (isShown && answer?.success) setFiles(answer.data.files);
    };
    void read();
    const stop = appBridge.file.onFileChanged(['tree'], (change) => {
      if (change.projectId === projectId) void read();
    });
    return () => {
      isShown = false;
      stop();
    };
  }, [projectId, episodeId]);
  return files;
}
