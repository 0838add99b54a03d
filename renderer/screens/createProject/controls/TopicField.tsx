/*
 * Edits the draft's topic in a single line, with a label and placeholder that depend on the
 * project type. The label holds a counter that changes its look at 80 percent of the limit; screen
 * readers skip it.
 */
import { TOPIC_MAX_LENGTH, topicLabelKey, topicPlaceholderKey } from '../../../../common/createProject';
import { useTranslation } from '../../../language';
import { joinClassNames, TextField } from '../../../widgets';
import type { StepProps } from '../StepProps';

/** From here on the counter warns of the end. */
const WARNING_LENGTH = TOPIC_MAX_LENGTH * 0.8;

/**
 * Without a type the texts of a general project serve. Counter and maxLength both count UTF-16
 * units, so they agree: 😀 takes two.
 */
export function TopicField({ draft: { projectType = 'general', topic }, change }: StepProps) {
  const { t } = useTranslation();
  return (
    <TextField
      label={
        <span className="create-project-wizard__counted">
          {t(topicLabelKey(projectType))}
          <span
            aria-hidden
            className={joinClassNames(
              'create-project-wizard__char-count',
              topic.length >= WARNING_LENGTH && 'create-project-wizard__char-count--warn',
            )}
          >
            {t('createProject.titleLimit', { current: topic.length, max: TOPIC_MAX_LENGTH })}
          </span>
        </span>
      }
      autoFocus
      maxLength={TOPIC_MAX_LENGTH}
      placeholder={t(topicPlaceholderKey(projectType))}
      value={topic}
      onChange={(text) => change({ topic: text })}
    />
  );
}
