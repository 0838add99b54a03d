import { useEffect, useRef, useState } from 'react';
import { formatSuspendPayloadText } from '../../common/chat';
import { findStageByStageId } from '../../common/pipeline';
import { type t as translate, useTranslation } from '../language';
import { isFailedReply, selectIsChatBusy, useChatSessionStore } from '../stores';
import { toolTitle } from './parts/read/toolKinds';

/** Between two steps of a turn nothing runs for a moment. */
const SETTLE_MS = 500;

type Chat = ReturnType<typeof useChatSessionStore.getState>;

/**
 * Tells a screen reader once each that a reply is on its way, what it asks, and that it has ended, whatever page is open.
 * The reply itself is read in the talk: word by word nobody could follow it.
 */
export function TalkNews() {
  const { t } = useTranslation();
  const question = useChatSessionStore((chat) => questionOf(chat, t));
  // While a talk is being read nobody knows yet whether a reply runs.
  const isBusy = useChatSessionStore((chat) => selectIsChatBusy(chat) && chat.reattachPhase !== 'restoring');
  const [news, setNews] = useState('');
  const now = question ?? (isBusy ? t('chat.spoken.running') : undefined);
  const hasBegun = useRef(false);
  useEffect(() => {
    if (now) hasBegun.current = true;
    if (!hasBegun.current) return;
    const timer = setTimeout(() => {
      hasBegun.current = now !== undefined;
      setNews(now ?? endOfReply(t));
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [now, t]);
  return (
    <p className="tl-visually-hidden" role="status">
      {news}
    </p>
  );
}

function questionOf(chat: Chat, t: typeof translate): string | undefined {
  const { pendingSupervisorSuspend: asked, pendingStageApproval: written, pendingApprovals } = chat;
  const [tool] = Object.values(pendingApprovals);
  // Nobody wants to hear the marks of Markdown.
  if (asked) return formatSuspendPayloadText(asked.suspendPayload).replace(/\*\*|`|^#+ /gm, '');
  if (written) {
    const { stageId, fileName } = written;
    const stage = findStageByStageId(stageId);
    const name = { stage: stage ? t(stage.labelKey) : stageId, fileName };
    return `${t('chat.interactionGate.waitingHint')}: ${t('chat.interactionGate.stageSummary', name)}`;
  }
  if (!tool) return undefined;
  return t('chat.interactionGate.toolSummary', { toolName: toolTitle(tool.toolName) });
}

function endOfReply(t: typeof translate): string {
  const last = useChatSessionStore.getState().orchestratorMessages.at(-1);
  return t(last && isFailedReply(last) ? 'chat.spoken.failed' : 'chat.spoken.done');
}
