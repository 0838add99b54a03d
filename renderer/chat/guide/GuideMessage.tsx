/*
 * Draws one message of the talk as an article, with the user's words and the agents' replies
 * taking separate paths. The role alone picks the path: OwnWords splits the text into mentions and
 * attachments, while AgentWords hands its display parts to MessageParts. Both share a footer with
 * the time and the actions, which stay hidden while the message streams. The component holds no
 * state of its own; what a click does is decided by the callbacks from the parent.
 */
import { Trash2, Undo2 } from 'lucide-react';
import { memo, useMemo } from 'react';
import type { ChatMessage } from '../../../common/chat';
import { ownValue } from '../../../common/json';
import type { SkillDoc } from '../../../common/skills';
import { useTranslation } from '../../language';
import {
  formatChatTimestamp,
  getDisplayParts,
  getMessageText,
  parseAttachmentBlock,
  splitMentionSegments,
  stripAttachmentBlock,
} from '../../stores';
import { IconButton, joinClassNames } from '../../widgets';
import { AttachmentCards } from '../attachments/AttachmentCards';
import { ActiveSkillPills } from '../list/SkillPill';
import { MessageParts, WorkNow } from '../parts/MessageParts';
import '../list/ChatMessage.css';

/** The names under which the agents sign beside the director; others sign with their id. */
const AGENT_LABELS: Readonly<Record<string, string>> = {
  researcher: 'Researcher',
  'viral-writer': 'Script Writer',
  'storyboard-master': 'Storyboard',
  'asset-graph-builder': 'Asset Graph Builder',
};

interface GuideMessageProps {
  /**
   * Compared by reference in memo, so a message that was changed in place would not be drawn anew.
   */
  message: ChatMessage;
  isStreaming: boolean;
  /** Its run waits for the user: it is neither at work nor broken off. */
  isWaiting: boolean;
  projectId: string | null;
  /**
   * Read only for the user's own messages, to name the skills that were on.
   */
  skillsCatalog: readonly SkillDoc[];
  /** Only for the last reply, when it has failed. */
  onRetry?: () => void;
  /** Only for the last reply: it may have been broken off. */
  onGoOn?: () => void;
  /**
   * Both callbacks receive the message, so the parent can give the same function to all rows. A
   * closure made for each row would defeat memo at every draw of the list.
   */
  onRevert: (message: ChatMessage) => void;
  onDelete: (message: ChatMessage) => void;
}

/** One message of the talk with the orchestrator. Drawn anew only when it has changed. */
export const GuideMessage = memo(function GuideMessage(props: GuideMessageProps) {
  const { t, language } = useTranslation();
  const { message, isStreaming, onRevert, onDelete } = props;
  // Any role other than 'user' is drawn as an agent's reply, and such a reply gets no revert
  // button.
  const isOwn = message.role === 'user';
  return (
    <article
      className={joinClassNames('chat-message', isOwn && 'chat-message--user')}
      aria-busy={isStreaming || undefined}
    >
      {isOwn ? <OwnWords {...props} /> : <AgentWords {...props} />}
      <footer className="chat-message__actions tl-figures">
        <time dateTime={message.timestamp}>{formatChatTimestamp(message.timestamp, language)}</time>
        {isOwn && !isStreaming && (
          <IconButton label={t('chat.revert')} onClick={() => onRevert(message)}>
            <Undo2 size={14} />
          </IconButton>
        )}
        {!isStreaming && (
          <IconButton label={t('common.delete')} onClick={() => onDelete(message)}>
            <Trash2 size={14} />
          </IconButton>
        )}
      </footer>
    </article>
  );
});

function OwnWords({ message, projectId, skillsCatalog }: GuideMessageProps) {
  const { t } = useTranslation();
  const { activeSkills = [], content } = message;
  // The stored content steps in when the message yields no text. The attachment block is still
  // part of this text: it is cut off for the paragraph and parsed for the cards below, so both
  // must start from the same string.
  const text = getMessageText(message) || content;
  return (
    <>
      <span className="chat-message__sender">{t('chat.messageSenderMe')}</span>
      <div className="chat-bubble">
        <ActiveSkillPills skillIds={activeSkills} skillsCatalog={skillsCatalog} />
        <div className="chat-bubble__words">
          <p className="chat-bubble__text">
            {splitMentionSegments(stripAttachmentBlock(text)).map((segment, index) =>
              segment.type === 'mention' ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: the segments are their places
                <span key={index} className="chat-mention">
                  {segment.value}
                </span>
              ) : (
                segment.value
              ),
            )}
          </p>
          <AttachmentCards
            label="Attachments"
            attachments={parseAttachmentBlock(text)}
            projectId={projectId}
          />
        </div>
      </div>
    </>
  );
}

/**
 * The sender line appears only with an agent id: 'orchestrator' shows the plan step's label,
 * 'viral-writer' becomes 'Script Writer', and an id without an entry in AGENT_LABELS shows as it
 * is. A queued message shows a note in place of its parts. Waiting for the user hides WorkNow and
 * is passed on as streamSuperseded, so that MessageParts is told of it in the same way as of a
 * stream that was replaced.
 */
function AgentWords({ message, isStreaming, isWaiting, onRetry, onGoOn }: GuideMessageProps) {
  const { t } = useTranslation();
  const { workflowAgentId: agentId, isInterrupted, streamSuperseded, timestamp, parts, content } = message;
  // Keeps the same array while parts and content stay the same, so a change of isStreaming or
  // isWaiting alone does not compute the parts again.
  const shown = useMemo(() => getDisplayParts({ parts, content }), [parts, content]);
  return (
    <>
      {agentId && (
        <span className="chat-message__sender">
          {agentId === 'orchestrator' ? t('pipeline.stepPlan') : (ownValue(AGENT_LABELS, agentId) ?? agentId)}
          {isStreaming && !isWaiting && <WorkNow parts={shown} trouble={message.gatewayTrouble} />}
        </span>
      )}
      {message.orchestratorQueueStatus === 'queued' ? (
        <p className="chat-message__queued">{t('chat.orchestratorQueued')}</p>
      ) : (
        <MessageParts
          parts={shown}
          isStreaming={isStreaming}
          toolDetailMode={isStreaming ? 'expanded' : 'summary'}
          showDelegationBlocks
          workflowAgentId={agentId}
          episodeId={message.episodeId}
          persistedInterrupted={isInterrupted}
          streamSuperseded={streamSuperseded || isWaiting}
          timestamp={timestamp}
          onRetry={onRetry}
          onGoOn={onGoOn}
        />
      )}
    </>
  );
}
