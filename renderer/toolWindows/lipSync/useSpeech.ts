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
    if (task.status === 'completed' && task.assetUrl) {
      const name = `${text.slice(0, NAME_LENGTH)}.wav`;
      setSpeech({ url: task.assetUrl, name, text, seconds: task.duration ?? 0 });
    } else setError(explainTaskError(task.error || t('tools.lipSync.speechFailed'), t));
  }, [task, wait]);

  return {
    speech,
    error,
    isSpeaking: wait !== undefined,
    async speak(text: string, voice: string): Promise<void> {
      if (text.trim() === '' || speaking.current) return;
      speaking.current = true;
      setError('');
      setWait({ text });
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
