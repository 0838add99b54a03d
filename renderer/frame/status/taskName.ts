import { type MediaTaskItem, mediaTaskTypeLabel } from '../../../common/tasks';
import { TOOL_WINDOWS } from '../../../common/toolWindows';
import { t, uiLanguage } from '../../language';

/**
 * Tasks without a name of their own are stored under one for all languages. A render the user knows by the button that
 * begins it, and what a tool has made by the tool.
 */
export function taskName({ queueType, label }: Pick<MediaTaskItem, 'queueType' | 'label'>): string {
  if (queueType === 'zeravuraru-render') return t('pipeline.renderFilm');
  if (label === mediaTaskTypeLabel(queueType)) return t(`mediaTasks.type.${queueType}`);
  const tool = Object.values(TOOL_WINDOWS).find(({ title }) => title.zh === label);
  return tool ? tool.title[uiLanguage()] : label;
}
