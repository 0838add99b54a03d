import { useEffect, useRef, useState } from 'react';
import { ipcFail } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { type AudioQueueItem, explainTaskError } from '../../../common/tasks';
import { t } from '../../language';

/** Speech that was made of a text. */
export interface Speech {
  url: string;
  /** Also its file's, for whoever reads it. */
  name: string;
  text: string;
  /** In seconds; 0 when the service did not tell. */
  seconds: number;
}

const NAME_LENGTH = 20;

/** Has a text spoken, and waits until the sound is there. */
export function useSpeech(projectId: string) {
  const [speech, setSpeech] = useState<Speech>();
  const [error, setError] = useState('');
  const [wait, setWait] = useState<{ taskId?: string; text: string }>();
  const [tasks, setTasks] = useState<readonly AudioQueueItem[]>([]);
  const speaking = useRef(false);
  useEffect(() => appBridge.audio.onQueueUpdated((update) => setTasks(update.tasks)), []);

  const task = wait?.taskId ? tasks.find(({ id }) => id === wait.taskId) : undefined;
  useEffect(() => {
    if (!task || !wait || (task.status !== 'completed' && task.status !== 'failed')) return;
    speaking.current = false;
    setWait(undefined);
    const { text } = wait;
    if (task.status === 'completed' && task.assetUrl) setSpeech(speechOf(task, text));
    else setError(explainTaskError(task.error || t('tools.lipSync.speechFailed'), t));
  }, [task, wait]);

  return {
    speech,
    error,
    isSpeaking: wait !== undefined,
    /** What was made of the same text in the same voice is there at once, unless it is wanted anew. */
    async speak(text: string, voice: string, isAnew: boolean): Promise<void> {
      if (text.trim() === '' || speaking.current) return;
      speaking.current = true;
      setError('');
      setWait({ text });
      const made = isAnew ? undefined : await findMade(projectId, text.trim(), voice);
      if (made) {
        speaking.current = false;
        setWait(undefined);
        setSpeech(speechOf(made, text));
        return;
      }
      const failed = t('tools.lipSync.speechFailed');
      const answer = await appBridge.audio
        .generate({ prompt: text.trim(), voice, speed: 1, responseFormat: 'wav', projectId })
        .catch((reason) => ipcFail(messageOf(reason, failed)));
      if (answer.success) {
        setWait({ taskId: answer.taskId, text });
        return;
      }
      speaking.current = false;
      setWait(undefined);
      setError(answer.error || failed);
    },
    forget() {
      setSpeech(undefined);
      setError('');
    },
  };
}

function speechOf({ assetUrl = '', duration = 0 }: AudioQueueItem, text: string): Speech {
  return { url: assetUrl, name: `${text.slice(0, NAME_LENGTH)}.wav`, text, seconds: duration };
}

/** The window may have been closed before its speech was there. */
async function findMade(projectId: string, text: string, voice: string): Promise<AudioQueueItem | undefined> {
  const queue = await appBridge.audio.getQueue({ projectId }).catch(() => undefined);
  if (!queue?.success) return undefined;
  return queue.tasks.findLast(
    ({ status, assetUrl, request }) =>
      status === 'completed' && assetUrl && request.prompt === text && request.voice === voice,
  );
}
