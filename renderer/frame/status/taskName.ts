import { type MediaTaskItem, mediaTaskTypeLabel } from '../../../common/tasks';
import { t } from '../../language';

/**
 * Tasks without a name of their own are stored under one for all languages. A render the user knows by the button that
 * begins it.
 */
export function taskName({ queueType, label }: Pick<MediaTaskItem, 'queueType' | 'label'>): string {
  if (queueType === 'zeravuraru-render') return t('pipeline.renderFilm');
  return label === mediaTaskTypeLabel(queueType) ? t(`mediaTasks.type.${queueType}`) : label;
}
