import type { MediaTaskItem } from '../../../common/tasks';
import { t } from '../../language';

/** Renders are stored under one name for all languages; the user knows them by the button that begins them. */
export function taskName({ queueType, label }: Pick<MediaTaskItem, 'queueType' | 'label'>): string {
  return queueType === 'zeravuraru-render' ? t('pipeline.renderFilm') : label;
}
