/*
 * Shows what the open row unfolds: the finished medium, the error, a preview, the asset's address,
 * the request as JSON and a line of plain facts. Parts without a value are left out, except the
 * request, which is folded away. The labels are shared with the table through the
 * mediaTasks.columns keys.
 */
import { explainTaskError, isActiveTask, type MediaTaskItem } from '../../../common/tasks';
import { MediaView } from '../../editors';
import { taskName } from '../../frame';
import { useTranslation } from '../../language';
import { mediumOfTask } from './taskMedium';

/** All that is known of a task, with what it has made. */
export function TaskDetails({ task }: { task: MediaTaskItem }) {
  const { t } = useTranslation();
  const { id, nodeId, projectId, progress, error, assetUrl, request, vudeziMeta } = task;
  const column = (key: string) => t(`mediaTasks.columns.${key}`);
  const medium = mediumOfTask(task);
  // Details of a video take precedence over textPreview. Empty parts are dropped before joining,
  // so a video without a brief leaves no stray dot, and 12.6 seconds are shown as 13.
  const preview = vudeziMeta
    ? [
        vudeziMeta.videoName,
        t('common.elapsed.seconds', { seconds: Math.round(vudeziMeta.durationSec) }),
        vudeziMeta.hasBrief && t('mediaTasks.hasBrief'),
      ]
        .filter(Boolean)
        .join(' · ')
    : task.textPreview;
  // Progress is tested against undefined, so 0 becomes the text "0%" and survives the filter,
  // which removes empty values. A task that is no longer active shows none.
  const facts = [
    ['ID', id],
    [column('node'), nodeId],
    [column('project'), projectId],
    [column('progress'), progress !== undefined && isActiveTask(task) ? `${progress}%` : undefined],
  ].filter(([, value]) => value);
  return (
    <div className="task-details">
      {medium && <MediaView {...medium} name={taskName(task)} />}
      <div>
        {error && (
          <p className="task-details__error">
            <b>{column('error')}</b> {explainTaskError(error, t)}
          </p>
        )}
        {preview && (
          <p>
            <b>{column('preview')}</b> {preview}
          </p>
        )}
        {assetUrl && (
          <p>
            <b>{column('asset')}</b> <code>{assetUrl}</code>
          </p>
        )}
        <details>
          <summary>{column('request')}</summary>
          <pre className="tl-well">{JSON.stringify(request, null, 2)}</pre>
        </details>
        <p className="task-details__facts">
          {facts.map(([label, value]) => (
            <span key={label}>
              {label}: {value}
            </span>
          ))}
        </p>
      </div>
    </div>
  );
}
