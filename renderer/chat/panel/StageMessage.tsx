/*
 * Renders one chat message with its sender, body, prompt and footer. The user's own messages
 * appear as plain text in a bubble with their skills, while other messages go through
 * `getDisplayParts` and are drawn inside a foldable frame. Streaming holds that frame open,
 * expands the tool details and takes away the delete button. The prompt is placed outside the
 * frame, so folding a long answer cannot hide a question that waits for the user.
 */
import { ChevronDown, ChevronUp, Trash2 } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ChatMessage } from '../../../common/chat';
import { findAgentId, findStageByAgentId } from '../../../common/pipeline';
import type { SkillDoc } from '../../../common/skills';
import { useTranslation } from '../../language';
import { formatChatTimestamp, getDisplayParts } from '../../stores';
import { Button, IconButton, joinClassNames } from '../../widgets';
import { ActiveSkillPills } from '../list/SkillPill';
import { MessageParts, WorkNow } from '../parts/MessageParts';
import { StageIcon } from '../StageIcon';
import '../list/ChatMessage.css';

/** Longer answers are folded. */
const FOLDED_HEIGHT = 400;

interface StageMessageProps {
  message: ChatMessage;
  stageId: string;
  isStreaming: boolean;
  skillsCatalog: readonly SkillDoc[];
  /** What is asked about the answer; always whole and in sight. */
  prompt: ReactNode;
  /**
   * Asks for the deletion; the message itself removes nothing and stays until its owner takes it
   * out of the list.
   */
  onDelete: () => void;
}

/** One message of an agent's chat. */
export function StageMessage({
  message,
  stageId,
  isStreaming,
  skillsCatalog,
  prompt,
  onDelete,
}: StageMessageProps) {
  const { t, language } = useTranslation();
  const { role, content, parts, workflowAgentId, activeSkills = [], timestamp } = message;
  // Kept between renders while `parts` and `content` stay the same objects, since both the sender
  // line and the body read it.
  const shown = useMemo(() => getDisplayParts({ parts, content }), [parts, content]);
  const isOwn = role === 'user';
  return (
    <article
      className={joinClassNames('chat-message', isOwn && 'chat-message--user')}
      aria-busy={isStreaming || undefined}
    >
      {workflowAgentId && (
        <span className="chat-message__sender">
          <AgentBadge agentId={workflowAgentId} stageId={stageId} />
          {isStreaming && <WorkNow parts={shown} trouble={message.gatewayTrouble} />}
        </span>
      )}
      {isOwn ? (
        <div className="chat-bubble">
          <ActiveSkillPills skillIds={activeSkills} skillsCatalog={skillsCatalog} />
          <p className="chat-bubble__text">{content}</p>
        </div>
      ) : (
        <Foldable isOpen={isStreaming}>
          <MessageParts
            parts={shown}
            isStreaming={isStreaming}
            toolDetailMode={isStreaming ? 'expanded' : 'summary'}
            workflowAgentId={workflowAgentId}
            episodeId={message.episodeId}
            persistedInterrupted={message.isInterrupted}
            streamSuperseded={message.streamSuperseded}
            timestamp={timestamp}
          />
        </Foldable>
      )}
      {prompt}
      <footer className="chat-message__actions tl-figures">
        <time dateTime={timestamp}>{formatChatTimestamp(timestamp, language)}</time>
        {!isStreaming && (
          <IconButton label={t('common.delete')} onClick={onDelete}>
            <Trash2 size={14} />
          </IconButton>
        )}
      </footer>
    </article>
  );
}

/** The agent by its work: "脚本". One that nobody knows shows by its id. */
function AgentBadge({ agentId, stageId }: { agentId: string; stageId: string }) {
  const { t } = useTranslation();
  // An id that is not recognised gives no result here. The icon then falls back to the stage of
  // the chat, and the raw id serves both as the end of the translation key and as the default
  // text.
  const id = findAgentId(agentId);
  return (
    <>
      <StageIcon stageId={(id && findStageByAgentId(id)?.stageId) ?? stageId} size={14} />
      {t(`chat.agentWork.${id ?? agentId}`, agentId)}
    </>
  );
}

/** Shows the beginning of what is long, and all of it on demand or while it grows. */
function Foldable({ isOpen, children }: { isOpen: boolean; children: ReactNode }) {
  const { t } = useTranslation();
  const content = useRef<HTMLDivElement>(null);
  const [isLong, setLong] = useState(false);
  // Remembers the user's choice apart from the measured height, so an answer that was unfolded
  // stays so when its content changes size.
  const [isUnfolded, setUnfolded] = useState(false);
  // A layout effect runs before the browser paints, so a long finished answer is folded from its
  // first visible frame instead of jumping. The observer then follows later growth, such as
  // streamed text, until unmounting disconnects it.
  useLayoutEffect(() => {
    const element = content.current;
    if (!element) return;
    // Measures the inner element, while the folding class sits on the outer one; a clipped height
    // would say nothing about the real length. The limit itself still counts as short: 400 stays
    // whole, 401 can be folded.
    const measure = () => setLong(element.offsetHeight > FOLDED_HEIGHT);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  // Streaming overrides the fold without changing the user's choice. An answer of 900 stays open
  // while it streams, then folds and gets its button when the stream ends, because `isUnfolded` is
  // still false.
  const isFolded = isLong && !isUnfolded && !isOpen;
  const Chevron = isUnfolded ? ChevronUp : ChevronDown;
  return (
    <>
      <div className={isFolded ? 'chat-foldable chat-foldable--folded' : 'chat-foldable'}>
        <div ref={content}>{children}</div>
      </div>
      {isLong && !isOpen && (
        <Button
          tone="quiet"
          className="chat-foldable__toggle tl-button--fold"
          aria-expanded={isUnfolded}
          onClick={() => setUnfolded(!isUnfolded)}
        >
          {t(isUnfolded ? 'chat.foldAnswer' : 'chat.unfoldAnswer')}
          <Chevron size={14} />
        </Button>
      )}
    </>
  );
}
