/*
 * Draws a window of a long chat and fills the rest with empty spacers of the matching height.
 * useChatScroll picks the window and measures the rows it finds in the box; this component lays
 * them out so that it can find them. The newest message is drawn even when the window ends before
 * it.
 */
import { ArrowDown } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import type { ChatMessage } from '../../../common/chat';
import { useTranslation } from '../../language';
import { IconButton, joinClassNames } from '../../widgets';
import { useChatScroll } from './useChatScroll';
import './VirtualChatList.css';

interface VirtualChatListProps {
  /** The oldest first. */
  messages: readonly ChatMessage[];
  streamingMessageId?: string | null;
  renderMessage: (message: ChatMessage, isStreaming: boolean) => ReactNode;
  className?: string;
}

/** The messages of a chat, however many. Another chat needs another `key`. */
export function VirtualChatList(props: VirtualChatListProps) {
  const { messages, streamingMessageId, renderMessage, className } = props;
  const { t } = useTranslation();
  const box = useRef<HTMLDivElement>(null);
  const { from, to, above, below, isAway, onScroll, toEnd } = useChatScroll(messages, box);
  // Undefined once the window reaches the end, or the last row would appear twice. With 100
  // messages and a window from 40 to 60, rows 40 to 59 are drawn, the lower spacer stands for 60
  // to 98, and row 99 follows.
  const last = to < messages.length ? messages.at(-1) : undefined;

  // useChatScroll finds and measures rows by data-id. The spacers have none and so are passed
  // over.
  const row = (message: ChatMessage) => (
    <li key={message.id} data-id={message.id} className="chat-list__row">
      {renderMessage(message, message.id === streamingMessageId || message.isStreaming === true)}
    </li>
  );

  // The list must stay the first element in the box, because useChatScroll reaches the rows
  // through firstElementChild.
  return (
    <div className={joinClassNames('chat-scroll', className)}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div ref={box} className="chat-scroll__box" tabIndex={0} onScroll={onScroll}>
        <ol className="chat-list">
          {above > 0 && <li key="above" aria-hidden style={{ height: above }} />}
          {messages.slice(from, to).map(row)}
          {below > 0 && <li key="below" aria-hidden style={{ height: below }} />}
          {last && row(last)}
        </ol>
      </div>
      {isAway && (
        <IconButton label={t('chat.toNewest')} className="chat-scroll__end" onClick={toEnd}>
          <ArrowDown size={16} />
        </IconButton>
      )}
    </div>
  );
}
