/*
 * Lists the tasks in the order they are given and reports a press by the task's id. It keeps no
 * state: the row whose id equals selectedId is shown as pressed, and none is while that is
 * undefined.
 */
import type { VideoQueueItem } from '../../../common/tasks';
import { useTranslation } from '../../language';
import { Dot, RowsInSight, type Tone } from '../../widgets';
import { formatTaskTime } from './formats';

interface ToolTaskHistoryProps {
  /** Newest first. */
  tasks: readonly VideoQueueItem[];
  selectedId?: string;
  onSelect: (id: string) => void;
}

/**
 * Being a Record over the status type, it stops compiling when a status is added without a tone.
 */
const TONES: Record<VideoQueueItem['status'], Tone> = {
  queued: 'plain',
  generating: 'accent',
  completed: 'success',
  failed: 'danger',
};

/** All that the tool was asked for. */
export function ToolTaskHistory({ tasks, selectedId, onSelect }: ToolTaskHistoryProps) {
  const { t } = useTranslation();
  // An empty list still renders the frame, with a sentence in it.
  return (
    <aside className="tool-history" aria-label={t('tools.video.history')}>
      {tasks.length === 0 && <p>{t('tools.video.noHistory')}</p>}
      <RowsInSight rows={tasks} keyOf={({ id }) => id} height={52}>
        {({ id, status, createdAt }) => (
          <button type="button" aria-pressed={id === selectedId} onClick={() => onSelect(id)}>
            <Dot tone={TONES[status]} />
            <span>{t(`mediaTasks.status.${status}`)}</span>
            <time>{formatTaskTime(createdAt)}</time>
            <small>{id.slice(0, 8)}</small>
          </button>
        )}
      </RowsInSight>
    </aside>
  );
}
