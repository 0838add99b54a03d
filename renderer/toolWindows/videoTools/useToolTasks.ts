/*
 * Keeps the video tasks of one label in step with the queue. It listens for updates first and asks
 * for the whole queue once after that, so both feed the same merge by id.
 */
import { useEffect, useRef, useState } from 'react';
import type { VideoQueueItem } from '../../../common/tasks';

export const isActive = ({ status }: Pick<VideoQueueItem, 'status'>) =>
  status === 'queued' || status === 'generating';

/** The tasks of one tool, known by their label, newest first; and whether any film at all is being made. */
export function useToolTasks(label: string) {
  const [tasks, setTasks] = useState<VideoQueueItem[]>([]);
  const [isAnyActive, setAnyActive] = useState(false);
  const hasHeard = useRef(false);

  useEffect(() => {
    let isGone = false;
    const merge = (older: readonly VideoQueueItem[], newer: readonly VideoQueueItem[]) => {
      const own = [...older, ...newer].filter((task) => task.label === label);
      // Of two copies with one id the later in the list wins, so `newer` must come second.
      const byId = new Map(own.map((task) => [task.id, task]));
      return [...byId.values()].sort((a, b) => b.createdAt - a.createdAt);
    };
    const stop = appBridge.video.onQueueUpdated((update) => {
      hasHeard.current = true;
      setTasks((known) => merge(known, update.tasks));
      setAnyActive(update.tasks.some(isActive));
    });
    void appBridge.video.getQueue().then(
      (answer) => {
        // Stopping the subscription does not recall this request. A late answer would be merged
        // under the old label and drop the new label's tasks.
        if (isGone || !answer.success) return;
        // What was heard meanwhile is newer.
        setTasks((known) => merge(answer.tasks, known));
        if (!hasHeard.current) setAnyActive(answer.tasks.some(isActive));
      },
      () => {},
    );
    return () => {
      isGone = true;
      stop();
    };
  }, [label]);

  return { tasks, isAnyActive };
}
