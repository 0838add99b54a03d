/*
 * Writes one status paragraph for a memory notice. A reflection gets its own wording, an operation
 * of another type gets that of an observation, and both token counts are grouped as the interface
 * language does it.
 */
import type { ContextMemoryNotice } from '../../../common/chat';
import { useTranslation } from '../../language';

/** The conversation has become shorter for the agents. */
export function ContextMemoryNoticeView({ notice }: { notice: ContextMemoryNotice }) {
  const { t, language } = useTranslation();
  const isReflection = notice.operationType === 'reflection';
  return (
    <p className="memory-notice tl-figures" role="status">
      {t(`chat.contextMemory.${isReflection ? 'reflectionActivated' : 'observationActivated'}`, {
        messages: notice.messagesActivated,
        tokensIn: notice.tokensActivated.toLocaleString(language),
        tokensOut: notice.observationTokens.toLocaleString(language),
      })}
    </p>
  );
}
